import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What a test may leave behind for the next one in its process: a device, a server, a clock, a replaced function. */
const LEAVES_TRACES =
  /testWorld|startServers|\/testing\/|core\/(cache|http|live|offline|session)|(local|session)Storage|indexedDB|Dexie|process\.|beforeAll|vi\.(mock|reset|set|spy|stub|use)/;

/** The tests that only try rules: they can share a process, which then reads what they import once. */
export const rulesTests = ['app/src', 'renderer', 'servers', 'tools']
  .flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(file => join(folder, file)),
  )
  .filter(file => file.endsWith('.test.ts') && !LEAVES_TRACES.test(readFileSync(file, 'utf8')));
