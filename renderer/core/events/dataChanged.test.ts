/*
 * Runs subscriptions on fake timers and a fake document, and checks when their callback runs. The
 * callback pushes the milliseconds since `start` into `runs`, while emitting moves the clock.
 * Clock and page must be in place before a test subscribes, since the subscription uses both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  clearDataChangeSource,
  type DataChangeOptions,
  emitDataChanged,
  setDataChangeSource,
  subscribeToDataChanges,
} from './dataChanged';
import { listen } from './windowEvents';

let runs: number[];
let stop: () => void;
const start = new Date('2026-03-01').getTime();
const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });

function show(state: 'visible' | 'hidden'): void {
  page.visibilityState = state;
  page.dispatchEvent(new Event('visibilitychange'));
}

function subscribe(options?: DataChangeOptions, collections = ['Patients']): void {
  stop = subscribeToDataChanges(collections, () => runs.push(Date.now() - start), options);
}

/** Emits at these times, then lets everything run out. */
function emitAt(...times: number[]): void {
  for (const time of times) {
    // Times count from `start`, so only what is left until the next one is advanced.
    vi.advanceTimersByTime(start + time - Date.now());
    emitDataChanged('patients', 'update');
  }
  vi.advanceTimersByTime(30_000);
}

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  vi.stubGlobal('document', page);
  show('visible');
  runs = [];
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The second burst at 2,000 comes due at 2,800, only 2,000 after the run at 800. The throttle of
// 5,000 drops it, or with `trailing` holds it for another 3,000, until 5,800.
test.each([
  { name: 'a burst runs once, after its last event', at: [0, 100, 700], expected: [1_500] },
  { name: 'a second burst soon after is dropped', at: [0, 2_000], expected: [800] },
  { name: 'or runs late', at: [0, 2_000], options: { trailing: true }, expected: [800, 5_800] },
  { name: 'a much later one runs', at: [0, 6_000], expected: [800, 6_800] },
])('$name', ({ at, options, expected }) => {
  subscribe(options);
  emitAt(...at);
  expect(runs).toEqual(expected);
});

test('a hidden page waits, and runs once when it is seen again', () => {
  subscribe();
  show('hidden');
  emitAt(0, 2_000, 9_000);
  expect(runs).toEqual([]);
  show('visible');
  // The last event at 9,000 plus the 30,000 that emitAt lets pass; becoming visible runs at once,
  // without the debounce.
  expect(runs).toEqual([39_000]);
  show('visible');
  expect(runs).toHaveLength(1);
});

test('a screen does not hear its own write, nor other collections, nor anything once it is gone', () => {
  subscribe({ sourceId: 'list' });
  setDataChangeSource('list');
  emitAt(0);
  clearDataChangeSource();
  // A raised "*" is matched like a name; it reaches only those who subscribed to "*".
  emitDataChanged(['wards', 'beds', '*'], 'sync');
  vi.advanceTimersByTime(10_000);
  expect(runs).toEqual([]);
  emitDataChanged('patients');
  // Ends the subscription within the debounce, whose timer must be cleared too.
  stop();
  vi.advanceTimersByTime(10_000);
  expect(runs).toEqual([]);
});

test('several collections are told one by one, with one time', () => {
  subscribe({}, ['*']);
  const heard: unknown[] = [];
  const end = listen('velto:data-changed', detail => heard.push(detail));
  emitDataChanged(['wards', 'beds'], 'update');
  end();
  expect(heard).toEqual(
    ['wards', 'beds'].map(collection => ({ collection, action: 'update', timestamp: start })),
  );
});

test('a clock that is set back stops no list from following', () => {
  subscribe();
  emitAt(0);
  // The last run now lies an hour ahead, and a negative elapsed time counts as no wait.
  vi.setSystemTime(start - 3_600_000);
  emitDataChanged('patients', 'update');
  vi.advanceTimersByTime(1_000);
  expect(runs).toHaveLength(2);
});
