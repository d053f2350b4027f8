import { bloodLossAlarm } from '#core/clinical/pregnancy';
import { asNumber } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { momentThere } from '../kit/wallClock';
import type { Patient } from '../sample/patients';

const DAY = 86_400_000;

interface Observation extends Row {
  patientId: string;
  facilityId?: string;
  formCode?: string;
  observedAt?: string;
  entryDate?: string;
  bloodLoss?: unknown;
}

/** What a woman has lost at once in the day after a birth, each time that it was too much. */
export function bloodLossDangers(
  call: Call,
  { _id: patientId, isDeceased }: Pick<Patient, '_id' | 'isDeceased'>,
): { id: string; text: string; recordedAt: string }[] {
  if (isDeceased) return [];
  return call
    .table<Observation>('ehr:clinical-form-entries')
    .by('patientId', patientId)
    .filter(each => each.formCode === 'POST_DELIVERY_OBSERVATION' && each.facilityId === call.facilityId)
    .flatMap(({ _id: id, bloodLoss, observedAt, entryDate, createdAt }) => {
      const lost = asNumber(bloodLoss);
      const at = momentThere(call, observedAt ?? entryDate ?? createdAt);
      return bloodLossAlarm(lost) && at > Date.now() - DAY
        ? // Corrected to more after somebody took note, it alarms anew.
          { id: `${id} ${lost}`, text: `Blood loss ${lost} mL`, recordedAt: new Date(at).toISOString() }
        : [];
    })
    .sort((a, b) => b.recordedAt.localeCompare(a.recordedAt));
}
