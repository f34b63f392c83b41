// What an operator configures on a router so that it signals on all its links.
#pragma once

struct LabRouter;

// Before the start of work: its identifier, RSVP, and RSVP and TE on each interface. All of it goes into the
// configuration database, from where the instance restores it.
void StoreConfiguration(LabRouter &router);

// After the start of work: tells the instance the addresses of its interfaces, and it opens its sockets. The interface
// manager's part: it goes when the instance asks the manager by itself.
void ReportAddresses(LabRouter &router);
