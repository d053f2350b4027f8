import type { Call } from '../kit/routes';
import type { Patient } from '../sample/patients';

const COUNTER = 'patients';
const mrnOf = (number: number) => `MRN${String(number).padStart(6, '0')}`;
const veltoIdOf = (number: number, prefix = 'VEL') => `${prefix}-${100_000 + number}`;

const countersOf = (call: Call) => call.table<{ last: number }>('register-numbers');

export const lastPatientNumber = (call: Call): number =>
  Math.max(countersOf(call).get(COUNTER)?.last ?? 0, call.table('patients').size);

/** Numbers for a new record. That of a record that is gone is not given again: it stands on cards and tubes. */
export function nextPatientNumbers(call: Call, prefix?: 'TEMP') {
  const patients = call.table<Patient>('patients');
  let number = lastPatientNumber(call) + 1;
  while (patients.first('mrn', mrnOf(number)) || patients.first('veltoId', veltoIdOf(number))) number++;
  const counters = countersOf(call);
  if (counters.get(COUNTER)) counters.update(COUNTER, { last: number });
  else counters.add({ _id: COUNTER, last: number });
  return { number, mrn: mrnOf(number), veltoId: veltoIdOf(number, prefix) };
}
