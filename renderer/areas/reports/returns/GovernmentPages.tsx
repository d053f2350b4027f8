/*
 * Lays out the wanted pages of a return for paper, each with its own header, a warning about what
 * was not counted, and its tables and figures. Tables and figures are filled from the prepared
 * answer, while the warning is worked out from the data as it was handed in. Both use the same
 * drawing rules as the screen, so a figure reads alike in both places.
 */
import type { Fields } from '#core/kit/answers';
import { FormTable } from './FormTable';
import type { FormPage } from './forms/formParts';
import { drawTable, figureText, isUnreportedRate, uncountedOn } from './formValues';
import { type GovernmentFormDefinition, preparedAnswer } from './governmentForms';
import { NationalReportHeader } from './NationalReportHeader';
import './returns.css';

interface GovernmentPagesProps {
  form: GovernmentFormDefinition;
  /**
   * Null is taken as an answer with nothing in it: the pages are still drawn, and their warnings
   * name the parts that are missing.
   */
  data: Fields | null;
  startDate: string;
  endDate: string;
  facilityName: string;
  /** The indexes of the pages that are wanted; all when left out. */
  chosen?: readonly number[];
}

/** A return as it goes on paper, each page on a sheet of its own. */
export function GovernmentPages(props: GovernmentPagesProps) {
  const { form, data, startDate, endDate, facilityName, chosen } = props;
  const answer = preparedAnswer(form, data, startDate, endDate);
  // Paired with its index before the filter, so a page keeps its own number: with 0 and 2 chosen,
  // the second section is still marked 2.
  const pages = form.pages.map((page, index) => ({ page, index }));
  const wanted = chosen ? pages.filter(({ index }) => chosen.includes(index)) : pages;
  // The break goes by the place among the wanted pages, not by the index: the first section gets
  // none, even if it is the form's third page.
  return wanted.map(({ page, index }, place) => (
    <section key={index} data-page-index={index} data-page-break={place > 0 ? '' : undefined}>
      <NationalReportHeader
        title={page.title ?? form.title}
        subtitle={page.subtitle}
        facilityName={facilityName}
        startDate={startDate}
        endDate={endDate}
      />
      <Uncounted parts={uncountedOn(page, data ?? {})} />
      <PageBody page={page} answer={answer} />
    </section>
  ));
}

const Uncounted = ({ parts }: { parts: readonly string[] }) =>
  parts.length > 0 && (
    <p className="gr-paper-uncounted" data-keep-together>
      <b>Not counted: {parts.join(', ')}.</b> What is shown there as 0 or empty is not known.
    </p>
  );

function PageBody({ page, answer }: { page: FormPage; answer: Fields }) {
  // Tables are drawn whole because nobody can press "Show all" on paper; otherwise they would stop
  // after 300 rows.
  return (
    <>
      {page.sections.map((section, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the sections of a page never change their places.
        <div key={place}>
          {section.title && <h3>{section.title}</h3>}
          <FormTable of={drawTable(answer, section)} whole />
        </div>
      ))}
      {page.figures && (
        <p className="gr-paper-figures" data-keep-together>
          {page.figures.map(figure => (
            <span key={figure.label}>
              {figure.label}: <b>{figureText(answer, figure)}</b>
              {isUnreportedRate(answer, figure) && ' (not reported)'}
            </span>
          ))}
        </p>
      )}
    </>
  );
}
