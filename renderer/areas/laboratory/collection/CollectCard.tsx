/*
 * Finds a sample request by scan or by a chosen row, shows whose it is, and records the
 * collection. The parent owns the chosen row; this card keeps the tube, notes and collector typed
 * for it. A scan goes through find, which reports the row with onChoose, and the fields then
 * follow from that row. Collecting checks the barcode and tube, sends the request, reloads the
 * list and clears the choice, unless another row was chosen meanwhile. Rows already collected
 * offer result entry or correction instead.
 */
import { Autocomplete, Button, Select, Text, TextInput } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { Fragment, useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { ScanField, type Scanned } from '#ui/inputs/ScanField';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import { identityFacts } from '#ui/people/patientIdentity';
import { ToKnowOfPatient } from '../patients/ToKnowOfPatient';
import { usePersonDetails } from '../patients/usePersonDetails';
import { labRequestsService } from '../services/labRequestsService';
import { labPatient } from '../shared/requests/labIdentity';
import { LAB_PRIORITIES, priorityOf } from '../shared/requests/turnaround';
import { checkTube } from '../shared/samples/checkTube';
import { NeededSamples } from '../shared/samples/NeededSamples';
import { SpecimenLabel } from '../shared/samples/SpecimenLabel';
import { inWords, sampleTypeOf, TUBES, usualTube } from '../shared/samples/specimenChoices';
import { printSpecimenLabel } from '../shared/samples/specimenLabel';
import { forgetPrintedBarcode, keepPrintedBarcode, useBarcode } from '../shared/samples/useBarcode';
import { findSample, needsSample, type SampleRow, takesCorrection, takesResults } from './sampleRules';

interface CollectCardProps {
  /** Everything that may be scanned. */
  rows: readonly SampleRow[];
  chosen: SampleRow | undefined;
  onChoose: (row: SampleRow | undefined) => void;
  /**
   * Used for first entry and for corrections alike; the row's state decides which button is shown.
   */
  onEnterResults: (row: SampleRow) => void;
  /** Asks the server once more: a tube may have been filled a moment ago. */
  lookAgain: () => Promise<readonly SampleRow[]>;
  list: { reload: () => Promise<void> };
  collectors: readonly string[];
  /** Who is signed in. */
  collector: string;
}

/**
 * Shown only after the fresh list has been searched too.
 */
const NOT_FOUND = 'No matching request found. Enter a valid Patient ID, Barcode, or Request ID.';

/** A scan finds, marks and shows whom; only then somebody collects. */
export function CollectCard(props: CollectCardProps) {
  const { rows, chosen, onChoose, onEnterResults, lookAgain, list, collectors } = props;
  const codes = (chosen?.tests ?? []).map(({ code }) => code);
  const [picked, setPicked] = useState({ id: '', tube: '' });
  // A picked tube counts only for the row it was picked for. Choosing another row makes the
  // identifiers differ, so the usual tube for its tests applies again without any reset.
  const tube = picked.id === chosen?.id ? picked.tube : usualTube(codes);
  const setTube = (wanted: string) => setPicked({ id: chosen?.id ?? '', tube: wanted });
  const known = usePersonDetails(chosen?.requestId ?? '', chosen?.whose);
  // Unlike tube and notes, this isn't tied to a row: a changed name stays for the next patients.
  // The signed-in name is only the starting value.
  const [collector, setCollector] = useState(props.collector);
  const [noted, setNoted] = useState({ id: '', notes: '' });
  // Notes are stored with their row's identifier as well, so text written for one patient never
  // shows up under another.
  const notes = noted.id === chosen?.id ? noted.notes : '';
  const setNotes = (text: string) => setNoted({ id: chosen?.id ?? '', notes: text });
  // Kept as a constant so that TypeScript also knows chosen is defined wherever this is true.
  const canCollect = chosen !== undefined && needsSample(chosen);
  // Other rows of the same patient that still need a sample. Two rows without a patient identifier
  // would match each other here, which is why the note below is shown only if the chosen row has
  // one.
  const alsoWaiting = rows.filter(
    row => row.id !== chosen?.id && row.whose.patientId === chosen?.whose.patientId && needsSample(row),
  );
  // The hook gets a request only while a sample can be collected; otherwise it is called with an
  // empty identifier, since hooks can't be skipped.
  const { barcode, generating, setBarcode } = useBarcode(canCollect ? chosen.requestId : '');

  // Turns a scan into a chosen row and a message for the scan field. The row is chosen whatever
  // its state, so scanning a finished tube shows its details too; only the wording and colour
  // differ.
  const find = async (code: string): Promise<Scanned> => {
    if (!code.trim()) return { text: 'Please enter a Patient ID or scan a barcode.', color: 'warning' };
    const known = findSample(rows, code);
    // The rows at hand are searched first, and the server is asked only if they hold no match.
    // Both the row and the count of further ones come from the same search.
    const { row, more } = known.row ? known : findSample(await lookAgain(), code);
    if (!row) return { text: NOT_FOUND, color: 'critical' };
    onChoose(row);
    const name = patientName(labPatient(row.whose));
    // If two more samples wait, the message reads as the name followed by "and 2 more to collect".
    if (needsSample(row)) return { text: more > 0 ? `${name}, and ${more} more to collect` : name };
    // Must come before the question about results, or an unsent sample would be reported as ready
    // for them or as finished.
    if (row.isUnsent) return { text: `${name}: sample collected, not sent yet`, color: 'warning' };
    return takesResults(row)
      ? { text: `${name}: sample collected ${row.timeSlot}` }
      : { text: `${name}: results were entered already`, color: 'warning' };
  };
  // The row is passed in and returned instead of read from chosen, so the message and the clean-up
  // concern the sample that was saved, even if another is chosen by then.
  const collect = useAction(
    async (row: SampleRow) => {
      // The collect button is disabled only while a barcode is being generated, so an empty field
      // has to be caught here.
      if (!barcode.trim()) throw new Error('Enter or scan a barcode.');
      // Awaited before anything is sent: if the check rejects, the request stays uncollected. Its
      // result isn't used, so rejecting is its only way to object.
      await checkTube(tube, row.tests, row.testLabel);
      try {
        // The sample type is derived from the tube, so the two can't contradict each other. A
        // blank collector or note is left out of the body instead of being sent as an empty
        // string.
        await labRequestsService.collectSample(row.requestId, {
          barcode: barcode.trim(),
          sampleType: sampleTypeOf(tube),
          containerType: tube,
          ...(collector.trim() && { collectedByName: collector.trim() }),
          ...(notes.trim() && { notes: notes.trim() }),
        });
      } catch (failure) {
        throw inOtherWords(failure, apiErrorMessage(failure, 'Failed to collect sample'));
      }
      // Reached only after a successful save; a failed one leaves the printed barcode kept for the
      // next try.
      forgetPrintedBarcode(row.requestId);
      return row;
    },
    {
      reload: list,
      done: row => `Sample collected successfully for ${patientName(labPatient(row.whose))}.`,
      // The comparison has to see the row chosen when the save ends, not the one from when it
      // began.
      onDone: row => {
        // Whoever scans the next tube meanwhile goes on with that one.
        if (chosen?.id !== row.id) return;
        // Notes are cleared while the row is still chosen, because setNotes files them under its
        // identifier.
        setNotes('');
        onChoose(undefined);
      },
    },
  );
  const print = useAction(printSpecimenLabel, { done: false });
  const patient = chosen && labPatient(chosen.whose);
  // One object feeds both the preview and the printer, so the label on paper carries the same
  // trimmed barcode as the one on screen.
  const specimen = chosen &&
    patient && {
      patient,
      barcode: barcode.trim(),
      tests: chosen.testLabel,
      isStat: priorityOf(chosen) === 'stat',
    };

  return (
    <PageCard title="Collect a sample">
      <ScanField placeholder="Scan or type an ID" size="md" everywhere onScan={find} />
      {chosen && patient && (
        <div className="sc-found">
          <div>
            <strong>{patientName(patient)}</strong>
            <LAB_PRIORITIES.Badge of={priorityOf(chosen)} />
          </div>
          <Text size="sm" className="sc-facts">
            {identityFacts(patient).map((fact, place) => (
              <Fragment key={fact}>
                {place > 0 && ' · '}
                <span>{fact}</span>
              </Fragment>
            ))}
          </Text>
          {chosen.place && <Text size="sm">{chosen.place}</Text>}
          <Text size="sm" fw={600} my={6}>
            {chosen.testLabel}
          </Text>
          {needsSample(chosen) && chosen.whose.isSampleRejected && (
            <Text size="sm" mb={6} role="note">
              The last sample could not be used:{' '}
              {[inWords(chosen.whose.sampleCondition), chosen.whose.rejectionReason]
                .filter(Boolean)
                .join('. ')}
            </Text>
          )}
          {chosen.notes && (
            <Text size="sm" mb={6} role="note">
              {chosen.notes}
            </Text>
          )}
          <ToKnowOfPatient of={known} />
        </div>
      )}
      <Below key={chosen?.id} of={[known.details]}>
        {chosen && takesResults(chosen) && (
          <Button fullWidth onClick={() => onEnterResults(chosen)}>
            Enter Results
          </Button>
        )}
        {chosen && takesCorrection(chosen) && (
          <Button fullWidth variant="default" onClick={() => onEnterResults(chosen)}>
            Correct results
          </Button>
        )}
        {canCollect && specimen && (
          <>
            <div className="sc-fields">
              <Select
                label="Tube"
                allowDeselect={false}
                rightSectionWidth={22}
                data={Object.keys(TUBES)}
                value={tube}
                onChange={value => setTube(value ?? tube)}
              />
              <Autocomplete
                label="Collected by"
                data={[...new Set(collectors)]}
                value={collector}
                onChange={setCollector}
              />
              <TextInput
                label="Barcode"
                placeholder={generating ? 'Generating...' : 'Enter or scan barcode'}
                disabled={generating}
                value={barcode}
                onChange={event => setBarcode(event.currentTarget.value)}
              />
              <TextInput
                label="Notes"
                placeholder="Optional"
                value={notes}
                onChange={event => setNotes(event.currentTarget.value)}
              />
            </div>
            {chosen.whose.patientId && alsoWaiting.length > 0 && (
              <Text size="sm" fw={600} c="yellow.9" mb="sm" role="note">
                Also waiting: {alsoWaiting.map(row => `${row.testLabel} (${row.rxId})`).join(' · ')}. Take
                them at once, each in its own tube.
              </Text>
            )}
            <NeededSamples tests={chosen.tests} taken={sampleTypeOf(tube)} tube={tube} />
            <ActionError of={print} />
            <ActionError of={collect} />
            <div className="sc-acts">
              <Button
                variant="default"
                leftSection={<IconPrinter size={16} />}
                disabled={!barcode.trim()}
                loading={print.busy}
                onClick={() => {
                  // Kept before printing starts, under the request and in the form that the label
                  // shows. It is forgotten once the sample is saved.
                  keepPrintedBarcode(chosen.requestId, specimen.barcode);
                  void print.run(specimen);
                }}
              >
                Print Label
              </Button>
              <Button disabled={generating} loading={collect.busy} onClick={() => collect.run(chosen)}>
                Collect Sample
              </Button>
            </div>
            <div className="sc-label">
              <SpecimenLabel {...specimen} />
            </div>
          </>
        )}
      </Below>
      {!chosen && (
        <Text size="sm" c="dimmed">
          Scan a wristband, a request or a tube, or choose a row.
        </Text>
      )}
    </PageCard>
  );
}
