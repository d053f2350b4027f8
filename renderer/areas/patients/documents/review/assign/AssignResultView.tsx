/*
 * Turns one assign result into readable text: the patient first, then the items, the doctor and
 * the uploaded files. Lists that are missing count as empty, so a result with only some of its
 * parts can still be shown. It serves both the finished view and the footer's dialog for a partial
 * result.
 */
import { Button, List, Stack, Text } from '@mantine/core';
import { inCapitals, inWords } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import type { AssignResult } from '../../../services/documentReviewRecord';
import { previousUploadLabel } from '../../../shared/previousUploadCategories';

/**
 * Also used for the doctor's status, so a status that either of them can have needs an entry here.
 */
const itemStatus = vocabulary({
  saved: ['Saved', 'good'],
  updated: ['Added as an update', 'good'],
  on_record: ['Already on record', 'info'],
  skipped: ['Nothing to save', 'neutral'],
  failed: ['Not saved', 'critical'],
});

/**
 * Cut out of a template code before display: 'CLINICAL_FORM:abc' goes on as 'abc', and a code
 * without it is unchanged.
 */
const CLINICAL_FORM = 'CLINICAL_FORM:';
/**
 * 'Timed out' becomes ' — Timed out'; a missing or empty message adds nothing, not even the dash.
 */
const withMessage = (message: string | undefined) => (message ? ` — ${message}` : '');

interface AssignResultViewProps {
  result: AssignResult;
  /**
   * Without it there is no button, which suits the footer's dialog with its own buttons.
   */
  onDone?: () => void;
}

/** What the server has written into the patient's record, part by part. */
export function AssignResultView({ result, onDone }: AssignResultViewProps) {
  const { filledPatientFields = [], patientConflicts = [], items = [], files = [] } = result;
  const { doctorAssignment: doctor, filesError, registered } = result;
  const filled =
    filledPatientFields.length > 0 ? ` (filled: ${filledPatientFields.map(inWords).join(', ')})` : '';
  // One label per file, so two files of the same category name it twice. No files give an empty
  // text, shown as 'none'.
  const categories = files.map(({ category }) => previousUploadLabel(category)).join(', ');
  return (
    <Stack gap="sm" className="rv-result">
      <Text fw={600}>
        {registered ? 'Registered as a new patient' : 'Added to the existing patient'}
        {filled}.
      </Text>
      {patientConflicts.length > 0 && (
        <Text fz="sm">
          Kept as on record (the paper differs):{' '}
          {patientConflicts.map(({ field, onPaper }) => `${inWords(field)} — paper “${onPaper}”`).join('; ')}
        </Text>
      )}
      <List spacing={6} fz="sm" listStyleType="none">
        {items.map((item, index) => (
          <List.Item key={item.instanceId ?? index}>
            <itemStatus.Badge of={item.status} /> {inCapitals(item.templateCode?.replace(CLINICAL_FORM, ''))}
            {withMessage(item.message)}
          </List.Item>
        ))}
        {doctor && (
          <List.Item>
            <itemStatus.Badge of={doctor.status} /> {doctor.status === 'saved' ? 'Added to' : 'Not added to'}{' '}
            {doctor.doctorName}’s patients
            {withMessage(doctor.message)}
          </List.Item>
        )}
      </List>
      <Text fz="sm">
        Previous Uploads: {categories || 'none'}
        {withMessage(filesError)}
      </Text>
      {onDone && (
        <Button data-autofocus onClick={onDone} style={{ alignSelf: 'flex-end' }}>
          Done
        </Button>
      )}
    </Stack>
  );
}
