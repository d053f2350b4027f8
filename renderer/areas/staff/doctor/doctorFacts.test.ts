/*
 * Runs saveSlot twice with both service writes replaced: first with the slot queued offline, then
 * with it sent. The week may be written only in the second case.
 */
import { expect, test, vi } from 'vitest';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { noteQueuedWrite } from '#core/offline/queuedWrites';
import { type SlotForm, saveSlot } from './doctorFacts';

const SLOT: SlotForm = {
  dayOfWeek: '1',
  startTime: '08:00',
  endTime: '12:00',
  department: 'Surgery',
  slotDurationMinutes: '',
  maxPatientsPerSlot: '',
  clinic: '',
  roomNumber: '',
};

test('the week of a doctor is never left waiting with a slot, to undo later what colleagues changed', async () => {
  // Holds for the first save only. Noting a queued write during the call is what makes saveSlot
  // see that the slot waits.
  const add = vi.spyOn(doctorsService, 'addWeeklySlot').mockImplementationOnce(async () => noteQueuedWrite());
  const week = vi.spyOn(doctorsService, 'updateAvailability').mockResolvedValue({});
  const save = () => saveSlot('d1', SLOT, { readWeek: async () => ({}) });
  expect(await save()).toContain('didn’t sync');
  expect(week).not.toHaveBeenCalled();
  add.mockResolvedValue({});
  expect(await save()).toBeUndefined();
  // The count covers both saves, so one call means that the first wrote nothing.
  expect(week).toHaveBeenCalledOnce();
});
