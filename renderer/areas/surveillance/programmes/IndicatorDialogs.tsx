/*
 * Draws the two dialogs for indicators, one that adds an indicator to a programme and one that
 * changes an existing one. Both lay the same fields over a draft from useDraft, which gets the
 * first values, a check, a save and the texts for the outcome. The exported components mount the
 * inner form while isOpen is true, so a closed dialog keeps no draft and the next opening starts
 * afresh. Adding hands the created indicator to onSuccess; editing sends a difference between two
 * request bodies and passes nothing back. In both, onSuccess runs before onClose.
 */
import { Group, Select, Stack, Textarea, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import { changesOf } from '../services/changesOf';
import { recordInList } from '../services/recordInList';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { type SurveillanceIndicator, surveillanceIndicatorOf } from '../services/surveillanceProgramme';
import {
  editIndicatorBody,
  INDICATOR_FREQUENCIES,
  type IndicatorForm,
  indicatorForm,
  newIndicatorBody,
  withStored,
} from './programmeRules';
import { submissionError } from './submissionError';

/**
 * Gives an object with a message under each failing field, and an empty object when nothing fails.
 * Names that hold only spaces count as missing, because of trim. The baseline is checked whether
 * or not it is listed: an empty one becomes 0 and passes, while "-3" gets 'Not below zero'.
 */
const required = (form: IndicatorForm, ...names: (keyof IndicatorForm)[]) => ({
  ...Object.fromEntries(names.filter(name => !form[name].trim()).map(name => [name, 'This is required.'])),
  ...(Number(form.baseline) < 0 && { baseline: 'Not below zero' }),
});

interface FieldsProps {
  /**
   * The answer of the save stays unknown here, as the fields need the form values and not the
   * result.
   */
  draft: ReturnType<typeof useDraft<IndicatorForm, unknown>>;
  isNew?: boolean;
}

/**
 * The code's own onChange stands after the spread of draft.field, so it takes the place of one
 * that comes from there: "den-cases" goes into the draft as "DEN-CASES". The frequency choices are
 * built from the present draft value, so that value is taken into account along with the fixed
 * ones.
 */
function IndicatorFields({ draft, isNew }: FieldsProps) {
  // The edit check does not ask for a unit, so its label loses the star there.
  const star = isNew ? '*' : '';
  return (
    <Stack gap="sm">
      <TextInput label="Indicator Name*" placeholder="e.g. Confirmed Dengue Cases" {...draft.field('name')} />
      <Group grow align="flex-start">
        {isNew && (
          <TextInput
            label="Indicator Code*"
            placeholder="e.g. DEN-CASES"
            {...draft.field('code')}
            onChange={event => draft.change({ code: event.currentTarget.value.toUpperCase() })}
          />
        )}
        <TextInput label={`Unit${star}`} placeholder="e.g. Cases/week" {...draft.field('unit')} />
      </Group>
      <Group grow align="flex-start">
        <Select
          label={`Reporting Frequency${star}`}
          allowDeselect={false}
          data={withStored(INDICATOR_FREQUENCIES, draft.values.frequency)}
          {...draft.field('frequency')}
        />
        <NumberText label="Baseline" placeholder="0" {...draft.field('baseline')} />
      </Group>
      <Textarea
        label="Numerator Definition*"
        rows={2}
        placeholder="What gets counted in the numerator (e.g. lab-confirmed dengue cases reported in the period)..."
        {...draft.field('numeratorDefinition')}
      />
      <Textarea
        label="Denominator Definition (Optional)"
        rows={2}
        placeholder="Required for rate/ratio indicators (e.g. catchment population, total tests performed)..."
        {...draft.field('denominatorDefinition')}
      />
    </Stack>
  );
}

interface AddIndicatorDialogProps {
  isOpen: boolean;
  onClose: () => void;
  onSuccess: (indicator: SurveillanceIndicator) => void;
  /**
   * May be absent while the dialog is open; the save then stops with an error before a request is
   * made.
   */
  programmeId?: string;
  programmeName?: string;
}

export const AddIndicatorDialog = ({ isOpen, ...others }: AddIndicatorDialogProps) =>
  isOpen ? <AddIndicator {...others} /> : null;

function AddIndicator(props: Omit<AddIndicatorDialogProps, 'isOpen'>) {
  const { onClose, onSuccess, programmeId, programmeName } = props;
  const draft = useDraft<IndicatorForm, unknown>({
    first: indicatorForm(),
    check: form => required(form, 'name', 'code', 'unit', 'numeratorDefinition'),
    save: async form => {
      // The programme is not a form field, so check has no field to put this message under.
      if (!programmeId) throw new Error('No programme selected. Close this dialog and pick one first.');
      return surveillanceApiClient.createIndicator(newIndicatorBody(programmeId, form));
    },
    done: 'Indicator added',
    failed: 'Validation failed. Please check all fields.',
    onDone: answer => {
      // The raw answer has to be read into an indicator first, since onSuccess promises one to the
      // caller.
      onSuccess(surveillanceIndicatorOf.written(answer));
      onClose();
    },
  });
  return (
    <FormDialog
      title={`Add Indicator${programmeName ? ` — ${programmeName}` : ''}`}
      draft={submissionError(draft)}
      submit="Add Indicator"
      onClose={onClose}
    >
      <IndicatorFields draft={draft} isNew />
    </FormDialog>
  );
}

interface EditIndicatorDialogProps {
  isOpen: boolean;
  onClose: () => void;
  onSuccess: () => void;
  indicator?: SurveillanceIndicator;
}

/**
 * The key makes React mount a new form when another indicator is passed in; otherwise the draft of
 * the former one would stay in the fields.
 */
export const EditIndicatorDialog = ({ isOpen, indicator, ...others }: EditIndicatorDialogProps) =>
  isOpen && indicator ? <EditIndicator key={indicator._id} indicator={indicator} {...others} /> : null;

function EditIndicator(
  props: Pick<EditIndicatorDialogProps, 'onClose' | 'onSuccess'> & { indicator: SurveillanceIndicator },
) {
  const { indicator, onClose, onSuccess } = props;
  // The denominator as it was before editing, needed to tell an emptied field from one that was
  // empty all along.
  const kept = indicator.denominatorDefinition;
  const first = indicatorForm(indicator);
  const draft = useDraft<IndicatorForm, unknown>({
    first,
    check: form => required(form, 'name', 'numeratorDefinition'),
    // Both forms go through editIndicatorBody, so the comparison is between two bodies of the same
    // shape and not between raw form texts. When useDraft passes no before, the values from the
    // opening serve as the base.
    save: (form, before = first) =>
      surveillanceApiClient.updateIndicator(
        indicator._id,
        changesOf(editIndicatorBody(form), editIndicatorBody(before)),
      ),
    meanwhile: {
      read: async () => {
        const { _id, programId } = indicator;
        // The indicator is looked up through the list of its programme; recordInList supplies the
        // paging for that.
        const ask = (paging: object) => surveillanceApiClient.listIndicators({ programId, ...paging });
        const now = await recordInList(_id, ask, surveillanceIndicatorOf, 'indicators');
        // If the indicator is not found, the empty result is passed on instead of a form.
        return now && indicatorForm(now);
      },
    },
    // This must be a function: draft has no value yet while these options are built, and the text
    // depends on what was typed. With a stored denominator "Total tests" and an emptied field, the
    // first text is chosen.
    done: (): string =>
      // The server keeps what is not sent.
      kept && !draft.values.denominatorDefinition.trim()
        ? 'Indicator saved. Its denominator stays as it was.'
        : 'Indicator saved',
    failed: 'Failed to update indicator.',
    onDone: () => {
      onSuccess();
      onClose();
    },
  });
  return (
    <FormDialog
      title={`Edit Indicator — ${indicator.code || indicator.name}`}
      draft={submissionError(draft, 'Error:')}
      submit="Save Changes"
      onClose={onClose}
    >
      <IndicatorFields draft={draft} />
    </FormDialog>
  );
}
