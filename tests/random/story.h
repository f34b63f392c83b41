// The story of a run, for whoever looks for a fault: every event, packet, report and change of a label table with its
// time.
#pragma once
#include <cstdio>
#include <istream>
#include <map>
#include <set>
#include <string>

#include "lab/lab.h"

class Story
{
  public:
    // Null: nobody reads it, and all of this does nothing. The lab may still be under construction.
    Story(Lab &told, std::FILE *out) : lab(told), file(out) {}

    void Listen();                       // takes 'onReport' and 'onServed' of the peers
    void DebugAt(Loop::Time time) const; // a second of every instance's debug output
    void Tell(const std::string &text) const;

  private:
    void TellTable(const LabRouter &router, std::set<std::string> &told) const;
    void TellChanges(const std::string &who, std::istream &now, std::set<std::string> &told) const; // of lines
    void TellCopies();
    void Debug(bool isOn) const;

    Lab &lab;
    std::FILE *const file;                                          // not owned
    std::map<const LabRouter *, std::set<std::string>> differences; // of each router's copies
};
