// A router's own configuration for signalling on all its links.
#pragma once

struct LabRouter;

// For a router at work: its identifier, RSVP, and its interfaces with their addresses. Its instance then opens and
// binds its sockets.
void Configure(LabRouter &router);
