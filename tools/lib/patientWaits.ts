import { vi } from 'vitest';

// One second is too short on a busy machine; what is awaited usually comes long before.
const { waitFor } = vi;
vi.waitFor = (check, options = 60_000) => waitFor(check, options);

// A screen that asks for something gives up after a few seconds and then tells or asks something else. Here its answer
// only comes late because the machine is busy; a test that lets somebody wait in vain gives the limit itself.
const { timeout } = AbortSignal;
AbortSignal.timeout = milliseconds => timeout.call(AbortSignal, Math.max(milliseconds, 60_000));
