import { BLOOD_LOSS } from '#core/clinical/pregnancy';
import { asNumber } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { observedIn } from './formMoments';

const DAY = 86_400_000;

interface Observation extends Row {
  patientId: string;
  facilityId?: string;
  formCode?: string;
  bloodLoss?: unknown;
}

interface Loss {
  id: string;
  at: number;
  millilitres: number;
}

function lossesOf(call: Call, patientId: string): Loss[] {
  return call
    .table<Observation>('ehr:clinical-form-entries')
    .by('patientId', patientId)
    .filter(each => each.formCode === 'POST_DELIVERY_OBSERVATION' && each.facilityId === call.facilityId)
    .flatMap(entry => {
      const at = observedIn(call, entry);
      const millilitres = asNumber(entry.bloodLoss) ?? 0;
      return millilitres > 0 && !Number.isNaN(at) ? [{ id: entry._id, at, millilitres }] : [];
    })
    .sort((a, b) => a.at - b.at);
}

const sumOf = (losses: readonly Loss[]) => losses.reduce((sum, { millilitres }) => sum + millilitres, 0);

/**
 * What a woman has lost in the day after a birth, once it is too much: each observation holds what was lost since the one before.
 * Whoever has taken note hears again when as much has come once more, and not of each line.
 */
export function bloodLossDanger(
  call: Call,
  { _id: patientId, isDeceased }: Pick<Patient, '_id' | 'isDeceased'>,
): { id: string; text: string; recordedAt: string } | undefined {
  if (isDeceased) return undefined;
  const losses = lossesOf(call, patientId);
  const since = (at: number, until = Infinity) =>
    losses.filter(each => each.at > at - DAY && each.at <= until);
  let found: (Loss & { times: number }) | undefined;
  for (const loss of losses) {
    const times = Math.floor(sumOf(since(loss.at, loss.at)) / BLOOD_LOSS.much);
    const toldOf = found && found.at > loss.at - DAY ? found.times : 0;
    if (times > toldOf) found = { ...loss, times };
  }
  if (!found || found.at <= Date.now() - DAY) return undefined;
  const together = since(found.at);
  const inAll = together.length > 1 ? ` in ${together.length} observations` : '';
  return {
    id: `${found.id} ${found.times}`,
    text: `Blood loss ${sumOf(together)} mL${inAll}`,
    recordedAt: new Date(found.at).toISOString(),
  };
}
