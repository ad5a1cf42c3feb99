import { beforeEach } from 'vitest';

// Each file of tests begins on a device that has stored nothing: the files before it may have left settings behind.
localStorage.clear();

// With other addresses, a request that fails would look for one of them that answers, for ten seconds.
window.QUORVEX_SERVERS = [];
// Each test begins as somebody who has just asked for what it opens, and has tapped nowhere yet.
beforeEach(() => {
  for (const type of ['wheel', 'change']) dispatchEvent(new Event(type));
});
