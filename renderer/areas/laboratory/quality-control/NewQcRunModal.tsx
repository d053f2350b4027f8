/*
 * Collects what a new control run needs and creates it on the server. The instruments and the list
 * of runs come from the page, while the tests are loaded here when the form opens. Everything
 * typed lives in one draft, which checkRunForm checks and newRunOf turns into the record that is
 * sent. A list that could not be loaded shows its own retry inside the form, so what has been
 * typed stays.
 */
import { Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getLaboratoryId, type StoredSessionUser } from '#core/session/sessionStore';
import { LoadFailed } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { labCatalogService } from '../services/labCatalogService';
import type { LabEquipment } from '../services/labEquipmentService';
import { qualityControlService } from '../services/qualityControlService';
import { readPages } from '../shared/requests/readPages';
import { checkRunForm, controlledTest, newRunOf, QC_LEVELS, QC_SHIFTS, type QcRunForm } from './qcRules';

interface NewQcRunModalProps {
  user: StoredSessionUser;
  /**
   * The whole loaded state is passed, not just the rows, because the form also shows its loading,
   * its error and its retry.
   */
  equipment: LoadedState<LabEquipment[]>;
  runs: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The run date is left out because this object is made once, when the module loads. A program left
 * open overnight would otherwise offer yesterday; the form adds today's date when it is opened.
 */
const EMPTY: Omit<QcRunForm, 'runDate'> = {
  equipmentId: '',
  testId: '',
  testName: '',
  lotNumber: '',
  level: 'normal',
  targetMean: '',
  targetSd: '',
  shift: 'morning',
  notes: '',
};
/** Begins a control: which material is measured on which instrument, and what it should give. */
export function NewQcRunModal({ user, equipment, runs, onClose }: NewQcRunModalProps) {
  const tests = useLoaded({
    // Tests are read page by page, those marked unavailable included, so a control can also be
    // recorded for a test that is not on offer at the moment.
    load: async signal => {
      const { rows } = await readPages((page, limit) =>
        labCatalogService.getTests({ page, limit, includeUnavailable: true }, { noOffline: true, signal }),
      );
      // An option without an id could not be saved and one without a label could not be told
      // apart, so both kinds are dropped.
      return rows.map(controlledTest).filter(({ value, label }) => value && label);
    },
  });
  const draft = useDraft({
    first: { ...EMPTY, runDate: today() },
    check: checkRunForm,
    wrong: 'Please fill all required fields.',
    // The laboratory is read at the moment of saving, not when the form opens. The user's id goes
    // along as the one who performs the run; newRunOf leaves it out if it is not an identifier the
    // server can read.
    save: form => qualityControlService.createQcRun(newRunOf(form, getLaboratoryId(), user.id)),
    reload: runs,
    done: 'QC run created',
    failed: 'Failed to create QC run.',
    onDone: onClose,
  });
  // The name may stand in either of two fields. Until the instruments arrive this is an empty
  // list; entries lacking an id or a name are filtered out where the list is handed to the Select.
  const analysers = (equipment.data ?? []).map(each => ({
    value: idOf(each),
    label: asText(firstOf(each.name, each.equipmentName)),
  }));
  // Stands in for the change handler that the draft gives the test field, so it must be spread
  // after that one in the Select. It sets id and name in one change.
  const chooseTest = (testId: string | null) => {
    const name = tests.data?.find(({ value }) => value === testId)?.label;
    // Clearing the choice empties the id but keeps the name, since there is no label to put in its
    // place. Choosing a test overwrites whatever name was typed before.
    draft.change({ testId: testId ?? '', ...(name && { testName: name }) });
  };
  // Only a list with an error and no data counts as missing. If a reload fails while older rows
  // are held, those rows remain usable and no warning appears.
  const missing = [
    { from: equipment, what: 'The analysers could not be loaded.' },
    { from: tests, what: 'The tests could not be loaded.' },
  ].filter(({ from }) => from.error && !from.data);

  return (
    <FormDialog title="New QC Run" size={640} draft={draft} submit="Create Run" onClose={onClose}>
      {missing.map(({ from, what }) => (
        <LoadFailed key={what} error={from.error} what={what} onRetry={from.reload} busy={from.refreshing} />
      ))}
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        <Select
          label="Equipment"
          withAsterisk
          searchable
          placeholder={equipment.loading ? 'Loading…' : 'Select equipment'}
          data={analysers.filter(({ value, label }) => value && label)}
          {...draft.field('equipmentId')}
        />
        <Select
          label="Test"
          withAsterisk
          searchable
          disabled={tests.loading}
          placeholder={tests.loading ? 'Loading tests...' : 'Select test'}
          data={tests.data ?? []}
          {...draft.field('testId')}
          onChange={chooseTest}
        />
        <TextInput
          label="Test Name"
          withAsterisk
          placeholder="Auto-filled from test selection"
          {...draft.field('testName')}
        />
        <TextInput
          label="Lot Number"
          withAsterisk
          placeholder="e.g. LOT-2024-001"
          {...draft.field('lotNumber')}
        />
        <NumberField label="Target Mean" placeholder="e.g. 5.5" withAsterisk {...draft.field('targetMean')} />
        <NumberField
          label="Target SD"
          placeholder="e.g. 0.3"
          min={0}
          withAsterisk
          {...draft.field('targetSd')}
        />
        <Select
          label="Level"
          withAsterisk
          allowDeselect={false}
          data={QC_LEVELS.options}
          {...draft.field('level')}
        />
        <Select
          label="Shift"
          withAsterisk
          allowDeselect={false}
          data={QC_SHIFTS.options}
          {...draft.field('shift')}
        />
        <DateInput label="Run Date" required {...draft.field('runDate')} />
      </SimpleGrid>
      <Textarea
        label="Notes"
        placeholder="Optional notes..."
        autosize
        minRows={2}
        {...draft.field('notes')}
      />
    </FormDialog>
  );
}
