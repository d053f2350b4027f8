import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { DayRange } from '#core/kit/periods';
import { getFacilityName } from '#core/session/facilityContext';
import { savePdf } from '#ui/files/pdf';
import { GovernmentPages } from './GovernmentPages';
import { type GovernmentFormDefinition, printFileName } from './governmentForms';
import type { LoadedForm } from './loadGovernmentForm';
import { formatReportDate, formatReportPeriod } from './reportDays';

interface PrintedForm {
  form: GovernmentFormDefinition;
  loaded: LoadedForm;
  days: DayRange;
  /** Indexes of the pages, in their order. */
  chosen: readonly number[];
}

/**
 * Saves the chosen pages of a return; false when the person closed the dialog. They are laid out apart from the screen:
 * whoever goes on to the next form meanwhile must not find half of it on the paper of this one.
 */
export async function printSelectedFormPages({ form, loaded, days, chosen }: PrintedForm): Promise<boolean> {
  const facilityName = getFacilityName() ?? 'Hospital';
  const paper = document.createElement('div');
  paper.className = 'gr-paper';
  paper.inert = true;
  document.body.append(paper);
  const root = createRoot(paper);
  try {
    const of = { form, data: loaded.answer, startDate: days.start, endDate: days.end };
    flushSync(() => root.render(<GovernmentPages {...of} facilityName={facilityName} chosen={chosen} />));
    return await savePdf(printFileName(form, days, chosen), paper, {
      title: form.title,
      // A long table goes on over sheets that have no head.
      foot: [
        ...[form.title, facilityName, formatReportPeriod(days.start, days.end)],
        `counted on ${formatReportDate(loaded.countedOn)}`,
      ].join(' · '),
      sheetWord: 'Sheet',
    });
  } finally {
    root.unmount();
    paper.remove();
  }
}
