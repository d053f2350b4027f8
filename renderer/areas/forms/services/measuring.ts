import { emitDataChanged } from '#core/events/dataChanged';

/** What a form measures stands among the vital signs as well, and what it tells decides how endangered clinics call somebody. */
export async function measuring<Answer>(write: Promise<Answer>): Promise<Answer> {
  const answer = await write;
  emitDataChanged(['patient-vitals', 'enrolments'], 'create');
  return answer;
}
