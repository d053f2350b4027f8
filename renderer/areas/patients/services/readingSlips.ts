import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { many, type RecordBy, recordReader, text } from '#core/kit/records';
import { knownIdOf, readOfPatient } from './patientReads';

const recordedReadingOf = recordReader('reading', {
  kind: text('kind'),
  value: text('value'),
  unit: text('unit'),
  recordedAt: text('recordedAt'),
  by: text('recordedByName'),
  /** Empty while it counts. */
  takenBackAt: text('takenBackAt'),
  reason: text('takenBackReason'),
});
export type RecordedReading = RecordBy<typeof recordedReadingOf>;

const slipsOf = recordReader('record', {
  /** What whoever is signed in has recorded in the last hour. */
  own: many(recordedReadingOf, 'own'),
  takenBack: many(recordedReadingOf, 'takenBack'),
});

/** Readings that were mistyped: taken back, they count nowhere and can still be read. */
export const readingSlips = {
  get: async (patientId: string, signal?: AbortSignal) =>
    slipsOf.one(await readOfPatient(patientId, id => path`/patient-vitals/${id}/slips`, { signal })),
  /** Only the server can judge whether it may still be taken back: this never waits on the device. */
  takeBack: async (patientId: string, readingId: string, reason: string): Promise<void> => {
    await apiClient.post(
      path`/patient-vitals/${await knownIdOf(patientId)}/slips/${readingId}`,
      { reason },
      { collection: 'patient-vitals', itemId: readingId, operation: 'update', noOffline: true },
    );
    // It may stand in their forms.
    emitDataChanged(['nicu-vitals', 'growth'], 'update');
  },
};
