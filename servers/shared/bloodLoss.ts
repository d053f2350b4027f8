import { BLOOD_LOSS } from '#core/clinical/pregnancy';
import type { Call } from '../kit/routes';
import type { Patient } from '../sample/patients';
import { numbersInForms } from './formNumbers';

const DAY = 86_400_000;

interface Loss {
  id: string;
  at: number;
  millilitres: number;
}

const lossesOf = (call: Call, patientId: string): Loss[] =>
  numbersInForms(call, patientId, 'bloodLoss')
    .map(({ id, at, numbers }) => ({ id, at, millilitres: numbers.reduce((sum, each) => sum + each, 0) }))
    .filter(({ millilitres }) => millilitres > 0);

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
