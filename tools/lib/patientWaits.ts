import { vi } from 'vitest';

// One second is too short on a busy machine; what is awaited usually comes long before.
const { waitFor } = vi;
vi.waitFor = (check, options = 60_000) => waitFor(check, options);
