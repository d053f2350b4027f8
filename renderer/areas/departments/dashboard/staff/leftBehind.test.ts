/*
 * Checks the sentence that warns about patients left without their case officer, with the
 * enrolment list replaced by a spy so that no server is needed.
 */
import { expect, test, vi } from 'vitest';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { leftBehind } from '../../shared/removal';

const leaving = { departmentId: 'd1', departmentName: 'HIV Clinic', userId: 'u1', name: 'Mary Kila' };

test('whoever leaves a department is asked about with the patients who would be forgotten', async () => {
  // Each answer is mocked for one call, so the order matters: three patients, then none, then a
  // failure, which must come back as text and not as an error.
  const list = vi.spyOn(departmentWorkspaceService, 'listEnrolments');
  list.mockResolvedValueOnce({ rows: [], total: 3 } as never);
  expect(await leftBehind(leaving)).toContain('Mary Kila stays the case officer of 3 patients');
  expect(list).toHaveBeenCalledWith('d1', expect.objectContaining({ officerId: 'u1', status: 'active' }));
  list.mockResolvedValueOnce({ rows: [], total: 0 } as never);
  expect(await leftBehind(leaving)).toBe('');
  list.mockRejectedValueOnce(new Error('no line'));
  expect(await leftBehind(leaving)).toContain('could not be checked');
});
