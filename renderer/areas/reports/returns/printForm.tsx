import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { Fields } from '#core/kit/answers';
import type { DayRange } from '#core/kit/periods';
import { getFacilityName } from '#core/session/facilityContext';
import { savePdf } from '#ui/files/pdf';
import { GovernmentPages } from './GovernmentPages';
import { type GovernmentFormDefinition, printFileName } from './governmentForms';
import { formatReportPeriod } from './reportDays';

interface PrintedForm {
  form: GovernmentFormDefinition;
  data: Fields;
  days: DayRange;
  /** Indexes of the pages, in their order. */
  chosen: readonly number[];
}

/**
 * Saves the chosen pages of a return; false when the person closed the dialog. They are laid out apart from the screen:
 * whoever goes on to the next form meanwhile must not find half of it on the paper of this one.
 */
export async function printSelectedFormPages({ form, data, days, chosen }: PrintedForm): Promise<boolean> {
  const facilityName = getFacilityName() ?? 'Hospital';
  const paper = document.createElement('div');
  paper.className = 'gr-paper';
  paper.inert = true;
  document.body.append(paper);
  const root = createRoot(paper);
  try {
    const period = { startDate: days.start, endDate: days.end };
    flushSync(() => root.render(<GovernmentPages {...{ form, data, facilityName, chosen }} {...period} />));
    return await savePdf(printFileName(form, days, chosen), paper, {
      title: form.title,
      // A long table goes on over sheets that have no head.
      foot: [form.title, facilityName, formatReportPeriod(days.start, days.end)].join(' · '),
      sheetWord: 'Sheet',
    });
  } finally {
    root.unmount();
    paper.remove();
  }
}
