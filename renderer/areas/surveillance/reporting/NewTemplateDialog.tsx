/*
 * Collects the settings of a new report template and sends them to the server. The draft starts
 * from EMPTY, needs a name, and saves through submitReportTemplate, which tidies the typed text.
 * Programme codes are typed freely and compared with the known ones on each render; a code that is
 * not found gives a hint and does not hold back the save.
 */
import { Checkbox, Group, Select, Stack, TextInput } from '@mantine/core';
import { typedList } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { REPORT_FREQUENCIES } from './reportRules';

/**
 * These are the starting values of the form, and they fix its type too. All but the name and the
 * programme codes are sent just as they stand.
 */
const EMPTY = {
  name: '',
  frequency: 'weekly',
  includeCsv: true,
  includeExcel: true,
  programCodes: '',
  geographyLevel: 'district',
};
export type ReportTemplateDraft = typeof EMPTY;

/**
 * The values are sent as geographyLevel, so the default in EMPTY has to be one of them.
 */
const LEVELS = [
  { value: 'country', label: 'Country' },
  { value: 'region', label: 'Region' },
  { value: 'district', label: 'District' },
  { value: 'facility', label: 'Facility' },
];

/**
 * Name and codes are taken out first because their raw text must not reach the request; the rest
 * is spread unchanged.
 */
function submitReportTemplate({ name, programCodes, ...others }: ReportTemplateDraft) {
  // The field holds one text, the request a list. With no codes the key is left out, which is the
  // case the field describes as "All programmes".
  const codes = typedList(programCodes);
  return surveillanceApiClient.createReportTemplate({
    ...others,
    name: name.trim(),
    ...(codes.length > 0 && { programCodes: codes }),
  });
}

/**
 * The dialog closes through onClose both when it is dismissed and after a template was created.
 */
interface NewTemplateDialogProps {
  /** The codes that the server has, said below the field. */
  programmes: readonly { value: string; label: string }[];
  onClose: () => void;
  reload: { reload: () => Promise<void> };
}

/** A new kind of report, which is then made again and again. */
export function NewTemplateDialog({ programmes, onClose, reload }: NewTemplateDialogProps) {
  const draft = useDraft({
    first: EMPTY,
    // A name of spaces alone counts as missing, in line with the trimming on save.
    check: ({ name }) => (name.trim() ? {} : { name: 'Name is required' }),
    save: submitReportTemplate,
    done: 'Template created',
    failed: 'Failed to create template',
    reload,
    onDone: onClose,
  });
  // An empty list of programmes silences the hint, since otherwise every typed code would be
  // called unknown. Codes are matched exactly: with DENGUE and NCD known, typing "DENGUE, FLU"
  // names FLU alone.
  const unknown = typedList(draft.values.programCodes).filter(
    code => programmes.length > 0 && !programmes.some(({ value }) => value === code),
  );
  return (
    <FormDialog title="New template" draft={draft} submit="Create template" onClose={onClose}>
      <Stack gap="sm">
        <TextInput label="Name" withAsterisk {...draft.field('name')} />
        <Group grow>
          <Select
            label="Made"
            data={REPORT_FREQUENCIES}
            allowDeselect={false}
            {...draft.field('frequency')}
          />
          <Select label="Figures by" data={LEVELS} allowDeselect={false} {...draft.field('geographyLevel')} />
        </Group>
        <TextInput
          label="Programme codes"
          placeholder="All programmes"
          description={
            unknown.length > 0
              ? `Not among the programmes: ${unknown.join(', ')}`
              : 'Separated by commas, such as DENGUE, NCD'
          }
          {...draft.field('programCodes')}
        />
        <Group gap="lg">
          <Checkbox label="CSV file" {...draft.tick('includeCsv')} />
          <Checkbox label="Excel file" {...draft.tick('includeExcel')} />
        </Group>
      </Stack>
    </FormDialog>
  );
}
