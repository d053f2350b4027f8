/*
 * Draws the fields of an unsigned report and sends them off in one submit. The draft belongs to
 * the caller: it holds the values, checks them and saves them, while this form only binds inputs
 * to it and shows its errors and its busy state.
 */
import { Button, Textarea } from '@mantine/core';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { ActionError } from '#ui/data/ActionError';
import type { useDraft } from '#ui/dialogs/useDraft';
import { IMAGING_RESULTS } from './imagingWords';
import type { ReportDraft } from './reportRules';
import './imaging.css';

interface ReportFormProps {
  /**
   * The caller's `check` decides what is required; `needsImpression` only sets the asterisk, so
   * the two have to be kept in step.
   */
  draft: ReturnType<typeof useDraft<ReportDraft, unknown>>;
  /** Whoever ordered it elsewhere may do without one. */
  needsImpression?: boolean;
}

/** What the pictures show, signed with one press. */
export function ReportForm({ draft, needsImpression = true }: ReportFormProps) {
  // The result is '' in the draft but null in the SegmentChoice while nothing is chosen, so it is
  // translated both ways; `checkReport` refuses ''.
  const { values, field, change } = draft;
  return (
    <form className="im-report" aria-label="Report" noValidate onSubmit={draft.submit}>
      <ActionError of={draft} mb={0} />
      <Textarea label="Findings" withAsterisk autosize minRows={5} maxRows={16} {...field('findings')} />
      <Textarea
        label="Impression"
        withAsterisk={needsImpression}
        autosize
        minRows={2}
        maxRows={8}
        {...field('impression')}
      />
      <Textarea label="Recommendations" autosize minRows={2} maxRows={8} {...field('recommendations')} />
      <SegmentChoice
        label="Result"
        required
        options={IMAGING_RESULTS.options}
        value={values.resultStatus || null}
        onChange={chosen => change({ resultStatus: chosen ?? '' })}
        error={field('resultStatus').error as string | undefined}
      />
      <div>
        <Button type="submit" loading={draft.busy}>
          Sign and publish
        </Button>
      </div>
    </form>
  );
}
