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

const sumOf = (losses: readonly Loss[]) => losses.reduce((sum, { millilitres }) => sum + millilitres, 0);

/** So long a sheet may go on counting what was lost since the birth. */
const ONE_BIRTH = 14 * DAY;

function lossesOf(call: Call, patientId: string): Loss[] {
  const read = (asked: 'bloodLoss' | 'lossInAll') =>
    numbersInForms(call, patientId, asked).map(({ id, at, answers }) => ({
      id,
      at,
      millilitres: answers.reduce((sum, each) => sum + each, 0),
      isInAll: asked === 'lossInAll',
    }));
  const losses: Loss[] = [];
  for (const loss of [...read('bloodLoss'), ...read('lossInAll')].sort((a, b) => a.at - b.at)) {
    const before = loss.isInAll ? sumOf(losses.filter(({ at }) => at > loss.at - ONE_BIRTH)) : 0;
    const millilitres = loss.millilitres - before;
    if (millilitres > 0) losses.push({ id: loss.id, at: loss.at, millilitres });
  }
  return losses;
}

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
