import { counted } from '#core/display/counts';
import { formatDay, SHORT_MONTHS } from '#core/kit/dates';
import type { departmentFormsService } from '../services/departmentForms';

type Missing = Omit<Awaited<ReturnType<typeof departmentFormsService.missingForms>>, 'patients' | '_id'>;

/** "3 of 12 enrolments still need a required form (1 Oct 2026 to 31 Dec 2026)." */
export function missingText({
  enrolments = 0,
  withMissing = 0,
  from,
  to,
  enforced,
  capped,
}: Missing): string {
  const period = `(${formatDay(from)} to ${formatDay(to)})`;
  const many = enrolments === 1 ? 'enrolment' : 'enrolments';
  return [
    withMissing > 0
      ? `${withMissing} of ${enrolments} ${many} still need a required form ${period}.`
      : `Every enrolment has its required forms ${period}.`,
    enforced && 'Closing an enrolment waits for them.',
    capped && 'Showing the first 500 enrolments.',
  ]
    .filter(Boolean)
    .join(' ');
}

type Report = Awaited<ReturnType<typeof departmentFormsService.report>>;

/** "14 entries of 2 forms · 86% signed · 2026-10-03 to 2026-12-31" */
export function reportText({ entries, forms, signedPct, from, to }: Report): string {
  const what = `${counted(entries, 'entry', 'entries')} of ${counted(forms.length, 'form')}`;
  return [what, signedPct !== undefined && `${signedPct}% signed`, `${formatDay(from)} to ${formatDay(to)}`]
    .filter(Boolean)
    .join(' · ');
}

/** "2026-10" as "Oct 2026". */
export function monthText(month: string): string {
  const [year, number] = month.split('-');
  return `${SHORT_MONTHS[Number(number) - 1] ?? month} ${year}`;
}

/** The file in which a department's entries of one form leave. */
export const exportName = (formCode: string, { from, to }: { from: string; to: string }): string => {
  const code =
    formCode
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'form';
  return `${code}-${from}-to-${to}.csv`;
};
