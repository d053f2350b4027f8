/*
 * Runs `readCriticalImages` against a mocked archive of 1,000 reports to check both what it finds
 * and how many requests it makes. One server applies the filter for critical results, the other
 * ignores it and sends everything.
 */
import { expect, test, vi } from 'vitest';
import {
  type ImagingRequest,
  imagingRequestsService,
} from '#areas/laboratory/services/imagingRequestsService';
import { readCriticalImages } from './imagingCriticals';

const HOUR = 3_600_000;

/** Reports of an hour each, the newest first. */
const archiveWith = (critical: number): ImagingRequest[] =>
  Array.from({ length: 1_000 }, (_, at) => {
    const requestedAt = new Date(Date.now() - at * HOUR).toISOString();
    const resultStatus = at === critical ? 'critical' : 'normal';
    return { _id: `r${at}`, status: 'reported', requestedAt, reportedAt: requestedAt, resultStatus };
  });

test.each([
  ['finds the critical one, however old it is', 900, true, 2],
  ['is not asked for its whole archive where it sends everything', 250, false, 5],
])('a server %s', async (_, critical, isFiltering, calls) => {
  const archive = archiveWith(critical);
  const read = vi.spyOn(imagingRequestsService, 'getRequests').mockImplementation(async (query = {}) => {
    const wanted = archive.filter(
      ({ status, resultStatus }) =>
        status === query.status && (!isFiltering || resultStatus === query.resultStatus),
    );
    // Pages count from 1.
    const from = (Number(query.page) - 1) * 100;
    return { rows: wanted.slice(from, from + 100) };
  });
  expect((await readCriticalImages()).map(({ id }) => id)).toEqual([`r${critical}`]);
  expect(read).toHaveBeenCalledTimes(calls);
  read.mockRestore();
});
