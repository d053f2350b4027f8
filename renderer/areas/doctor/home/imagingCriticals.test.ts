import { expect, test, vi } from 'vitest';
import {
  type ImagingRequest,
  imagingRequestsService,
} from '#areas/laboratory/services/imagingRequestsService';
import { readCriticalImages } from './imagingCriticals';

const HOUR = 3_600_000;

test('a critical picture is found behind hundreds of newer reports, and nobody reads the whole archive', async () => {
  const archive = Array.from({ length: 1_000 }, (_, at): ImagingRequest => {
    const requestedAt = new Date(Date.now() - at * HOUR).toISOString();
    const resultStatus = at === 250 ? 'critical' : 'normal';
    return { _id: `r${at}`, status: 'reported', requestedAt, reportedAt: requestedAt, resultStatus };
  });
  const read = vi.spyOn(imagingRequestsService, 'getRequests').mockImplementation(async (query = {}) => {
    const from = (Number(query.page) - 1) * 100;
    return { rows: query.status === 'reported' ? archive.slice(from, from + 100) : [] };
  });
  expect((await readCriticalImages()).map(({ id }) => id)).toEqual(['r250']);
  expect(read).toHaveBeenCalledTimes(5);
});
