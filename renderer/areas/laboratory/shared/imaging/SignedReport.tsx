/*
 * Shows a signed report as plain text and, where the caller passes `onAmend`, lets somebody add to
 * it. The button swaps itself for a small form with a draft of its own, which hands the addition
 * and a newly chosen result to `onAmend`. The signed texts are never editable here; joining old
 * and new text is left to the caller.
 */
import { Button, Select, Textarea } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { useDraft } from '#ui/dialogs/useDraft';
import { InlineForm } from '#ui/record/InlineForm';
import { IMAGING_RESULTS } from './imagingWords';
import './imaging.css';

/**
 * Everything is optional, and a part that is missing or empty gets no row.
 */
export interface ReportTexts {
  findings?: string;
  impression?: string;
  recommendations?: string;
  resultStatus?: string;
  reportedByName?: string;
  reportedAt?: string;
}

interface SignedReportProps {
  report: ReportTexts;
  /** Adds to it; left out where people only read. */
  onAmend?: (addition: string, resultStatus: string) => Promise<unknown>;
}

/** A report as it was signed. It is never changed: what has to be said besides is added under it. */
export function SignedReport({ report, onAmend }: SignedReportProps) {
  const [isAmending, setIsAmending] = useState(false);
  const { findings, impression, recommendations, resultStatus, reportedByName, reportedAt } = report;
  // The order here is the order on the screen, and each label also serves as the React key, so
  // labels must differ.
  const parts = [
    ['Findings', findings],
    ['Impression', impression],
    ['Recommendations', recommendations],
  ];
  // Either half may be missing: a name alone stands without a comma, and with neither the text is
  // empty and the row "Signed" is left out.
  const signed = [reportedByName, reportedAt && formatDateTime(reportedAt)].filter(Boolean).join(', ');
  return (
    <div className="im-report">
      {resultStatus && (
        <div>
          <IMAGING_RESULTS.Badge of={resultStatus} />
        </div>
      )}
      <dl className="im-signed">
        {parts.map(
          ([label, text]) =>
            text && (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{text}</dd>
              </div>
            ),
        )}
        {signed && (
          <div>
            <dt>Signed</dt>
            <dd>{signed}</dd>
          </div>
        )}
      </dl>
      {onAmend &&
        (isAmending ? (
          <Amendment onAmend={onAmend} onClose={() => setIsAmending(false)} />
        ) : (
          <div>
            <Button variant="default" onClick={() => setIsAmending(true)}>
              Amend report
            </Button>
          </div>
        ))}
    </div>
  );
}

/**
 * `onAmend` is required here, because the form is only rendered where the report was given one.
 */
interface AmendmentProps extends Required<Pick<SignedReportProps, 'onAmend'>> {
  onClose: () => void;
}

function Amendment({ onAmend, onClose }: AmendmentProps) {
  // The draft lives in this component, which is unmounted on closing, so a cancelled amendment is
  // gone when the form is opened again.
  const draft = useDraft({
    // What is added may take back that the picture was normal.
    first: { addition: '', resultStatus: '' },
    // Each spread adds a key only for a field that is wrong, so an empty object means that all is
    // well. An addition of blanks counts as none.
    check: ({ addition, resultStatus }) => ({
      ...(!addition.trim() && { addition: 'Write what has to be added.' }),
      ...(!resultStatus && { resultStatus: 'Say whether this is normal.' }),
    }),
    // Passed on untrimmed; `amended` trims it when it builds the text.
    save: ({ addition, resultStatus }) => onAmend(addition, resultStatus),
    done: 'Report amended',
    failed: 'Failed to publish report.',
    onDone: onClose,
  });
  return (
    <InlineForm draft={draft} submit="Sign amendment" onClose={onClose}>
      <Textarea
        label="Amendment"
        description="The signed report stays as it is; this is added under it."
        withAsterisk
        autosize
        minRows={3}
        {...draft.field('addition')}
      />
      <Select
        label="Result"
        withAsterisk
        data={IMAGING_RESULTS.options}
        allowDeselect={false}
        w={220}
        {...draft.field('resultStatus')}
      />
    </InlineForm>
  );
}
