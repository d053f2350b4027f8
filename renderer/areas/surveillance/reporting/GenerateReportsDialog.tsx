/*
 * Asks the server to make the reports of one frequency and tells how many came of it. The draft
 * holds the values, checks the days and then saves through generateReportsNow. That passes the
 * answer to generatedCount, whose number becomes the success text and whose error makes an answer
 * without reports count as a failed save.
 */
import { Group, Select, Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { asNumber, inside, isRecord } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { REPORT_FREQUENCIES } from './reportRules';

const NO_TEMPLATES = 'No report templates are enabled for this frequency. Configure templates first.';

/** How many reports were made; none at all is a failure that names its reason. */
export function generatedCount(answer: unknown): number {
  // The count may lie inside data or at the top of the answer.
  const root = inside(answer);
  const result = isRecord(root.data) ? root.data : root;
  // A generatedCount of 0 is a number and is kept, so { generatedCount: 0, count: 5 } still fails;
  // count is read only where the first is no number.
  const count = asNumber(result.generatedCount) ?? asNumber(result.count) ?? 0;
  if (count <= 0) throw new Error(NO_TEMPLATES);
  return count;
}

/**
 * Empty days mean that no period was chosen. The type of this object is also that of the values
 * being saved.
 */
const FIRST = { frequency: 'weekly', periodStart: '', periodEnd: '' };

/**
 * An empty day is left out of the request altogether and not sent as empty text; each day is
 * decided on its own.
 */
const generateReportsNow = async ({ frequency, periodStart, periodEnd }: typeof FIRST) =>
  generatedCount(
    await surveillanceApiClient.generateReports({
      frequency,
      ...(periodStart && { periodStart }),
      ...(periodEnd && { periodEnd }),
    }),
  );

interface GenerateReportsDialogProps {
  onClose: () => void;
  reload: { reload: () => Promise<void> };
}

/** Makes the reports of one frequency now, for the usual period or any other. */
export function GenerateReportsDialog({ onClose, reload }: GenerateReportsDialogProps) {
  const draft = useDraft({
    first: FIRST,
    // The days are compared as text, which needs them written year first with fixed widths. Equal
    // days pass, as a period of one day, and so does a period with one end open.
    check: ({ periodStart, periodEnd }) =>
      periodStart && periodEnd && periodStart > periodEnd ? { periodEnd: 'Before the first day' } : {},
    save: generateReportsNow,
    // The count is what the save resolved to, so it is at least 1 here.
    done: count => `${counted(count, 'report')} generated`,
    failed: 'Generation failed',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Generate reports" draft={draft} submit="Generate" onClose={onClose}>
      <Select
        label="Frequency"
        data={REPORT_FREQUENCIES}
        allowDeselect={false}
        mb="sm"
        {...draft.field('frequency')}
      />
      <Group grow align="flex-start">
        <DateInput label="First day" {...draft.field('periodStart')} />
        <DateInput label="Last day" {...draft.field('periodEnd')} />
      </Group>
      <Text size="sm" c="dimmed" mt="sm">
        Every template of this frequency gets a new report. Without days it is that of the last whole period.
      </Text>
    </FormDialog>
  );
}
