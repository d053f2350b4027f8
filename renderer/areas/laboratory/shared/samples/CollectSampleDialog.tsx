import { Button, Group, Loader, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import { type LabOrder, orderedTestNames } from '../../services/labOrder';
import type { SampleCollection } from '../../services/labRecords';
import { labRequestsService } from '../../services/labRequestsService';
import { labPatient, labPatientInWords } from '../requests/labIdentity';
import { priorityOf } from '../requests/turnaround';
import { checkTube } from './checkTube';
import { NeededSamples } from './NeededSamples';
import { SpecimenLabel } from './SpecimenLabel';
import { COLLECTION_METHODS, CONTAINER_TYPES, SAMPLE_TYPES, TUBE_OF_CONTAINER } from './specimenChoices';
import { printSpecimenLabel } from './specimenLabel';
import { forgetPrintedBarcode, keepPrintedBarcode, useBarcode } from './useBarcode';

interface CollectSampleDialogProps {
  request: LabOrder & { id: string };
  /** The test names as the list shows them. */
  tests?: string;
  onCollected?: () => void;
  onClose: () => void;
}

const EMPTY = { sampleType: 'Blood', containerType: '', collectionMethod: '', notes: '' };

/** Only what was filled in is sent. */
const given = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value.trim() !== ''));

/** Takes a sample for an approved request, or another one where the first could not be used. */
export function CollectSampleDialog({ request, tests, onCollected, onClose }: CollectSampleDialogProps) {
  const { barcode, generating, setBarcode } = useBarcode(request.id);
  const patient = labPatient(request);
  const specimen = {
    patient,
    barcode: barcode.trim(),
    tests: tests ?? orderedTestNames(request).join(', '),
    isStat: priorityOf(request) === 'stat',
  };
  const word = request.isSampleRejected ? 'Recollect Sample' : 'Collect Sample';
  const draft = useDraft({
    first: EMPTY,
    check: ({ sampleType }) => ({ sampleType: sampleType ? undefined : 'Say what was taken' }),
    save: async ({ notes, ...fields }) => {
      if (!barcode.trim()) throw new Error('Enter or scan a barcode.');
      await checkTube(TUBE_OF_CONTAINER[fields.containerType], request.tests, specimen.tests);
      const sample = { ...given({ ...fields, notes: notes.trim() }), barcode: barcode.trim() };
      const answer = await labRequestsService.collectSample(request.id, sample as SampleCollection);
      forgetPrintedBarcode(request.id);
      return answer;
    },
    failed: reason => `Failed to collect sample: ${reason || 'Unknown error'}`,
    done: `Sample collected from ${patientName(patient)}`,
    onDone: () => {
      onCollected?.();
      onClose();
    },
  });
  const print = useAction(() => printSpecimenLabel(specimen), { done: false });

  return (
    <FormDialog
      title={word}
      sub={[labPatientInWords(request), request.ward, request.bedNumber, specimen.tests]
        .filter(Boolean)
        .join(' · ')}
      size={620}
      draft={draft}
      submit={word}
      onClose={onClose}
    >
      <ActionError of={print} />
      <Group align="flex-end" wrap="nowrap" mb="sm">
        <TextInput
          label="Barcode"
          withAsterisk
          flex={1}
          placeholder={generating ? 'Generating...' : 'Enter or scan barcode'}
          disabled={generating}
          rightSection={generating && <Loader size={14} />}
          value={barcode}
          onChange={event => setBarcode(event.currentTarget.value)}
          onKeyDown={event => {
            // A scanner ends with Enter, which must not send a form that is half filled in.
            if (event.key === 'Enter') event.preventDefault();
          }}
        />
        <Button
          variant="default"
          leftSection={<IconPrinter size={16} />}
          disabled={generating || !barcode.trim()}
          loading={print.busy}
          onClick={() => {
            keepPrintedBarcode(request.id, specimen.barcode);
            void print.run();
          }}
        >
          Print Label
        </Button>
      </Group>
      <SimpleGrid cols={{ base: 1, sm: 3 }} spacing="sm" mb="sm">
        <Select label="Sample Type" withAsterisk data={SAMPLE_TYPES} {...draft.field('sampleType')} />
        <Select
          label="Container Type"
          placeholder="Select"
          clearable
          data={CONTAINER_TYPES}
          {...draft.field('containerType')}
          value={draft.values.containerType || null}
        />
        <Select
          label="Collection Method"
          placeholder="Select"
          clearable
          data={COLLECTION_METHODS}
          {...draft.field('collectionMethod')}
          value={draft.values.collectionMethod || null}
        />
      </SimpleGrid>
      <NeededSamples
        tests={request.tests}
        taken={`${draft.values.sampleType} ${draft.values.containerType}`.trim()}
        tube={TUBE_OF_CONTAINER[draft.values.containerType]}
      />
      <Textarea
        label="Notes"
        rows={2}
        placeholder="Optional collection notes"
        my="md"
        {...draft.field('notes')}
      />
      <SpecimenLabel {...specimen} />
    </FormDialog>
  );
}
