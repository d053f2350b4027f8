/*
 * Shows whose record the document goes to and the result of comparing that patient with the paper.
 * The check is loaded from the server while there is a connection, and CheckedPatient turns its
 * answer into text for a new or an existing patient. Changing the patient happens in a dialog;
 * afterwards the document is refreshed first and the check second.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconUserEdit } from '@tabler/icons-react';
import { memo, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import type { PatientCheck, ReviewDocument } from '../../../services/documentReviewRecord';
import { checkReviewPatient } from '../../../services/documentReviewService';
import { ChangePatientDialog } from './ChangePatientDialog';
import { candidateLine, hardDifference, patientLine, softDifferences } from './patientTexts';

interface ReviewPatientCardProps {
  documentId: string;
  server: ReviewDocument;
  /**
   * Without a connection the button is disabled and a sentence takes the place of the check, even
   * if an answer was loaded before.
   */
  online: boolean;
  /**
   * Removes the button altogether, whereas being offline only disables it.
   */
  locked: boolean;
  /** The document belongs to another patient now. */
  onChanged: () => Promise<void>;
}

/** Whose record the document goes to, and whether the paper agrees. */
export const ReviewPatientCard = memo(function ReviewPatientCard(props: ReviewPatientCardProps) {
  const { documentId, server, online, locked, onChanged } = props;
  // The dialog is mounted only while this is set, so each opening starts with empty inputs.
  const [isChanging, setIsChanging] = useState(false);
  // Loading, error and answer are shown by separate conditions below. The answer needs error to be
  // null, so an older result does not stand beside the message that the check failed.
  const check = useLoaded({
    choice: [documentId],
    // What was found out stays until the new answer comes, as long as it is about the same patient.
    view: [server.revision],
    when: online,
    load: () => checkReviewPatient(documentId),
  });
  // The order matters: the dialog closes at once, then the caller takes in the changed document,
  // and only then is the check asked again. If onChanged fails, the reload is not reached.
  const done = async () => {
    setIsChanging(false);
    await onChanged();
    await check.reload();
  };
  return (
    <section className="rv-card" aria-label="Patient">
      <Group justify="space-between" wrap="nowrap">
        <Text component="h3" fw={600} fz="sm">
          Patient
        </Text>
        {!locked && (
          <Button
            size="compact-sm"
            variant="default"
            leftSection={<IconUserEdit size={14} />}
            disabled={!online}
            onClick={() => setIsChanging(true)}
          >
            Change patient
          </Button>
        )}
      </Group>
      {!online && (
        <Text fz="sm">The patient check needs a connection. Your edits are kept on this device.</Text>
      )}
      {online && check.loading && (
        // As high as the usual answer: the fields below stay where they are when it comes.
        <Text fz="sm" c="dimmed" role="status" mih="calc(2lh + 8px)">
          Checking the patient…
        </Text>
      )}
      {online && check.error !== null && (
        <Text fz="sm" c="red.7" role="alert">
          {apiErrorMessage(check.error, 'Could not check the patient.')}
        </Text>
      )}
      {online && check.data && check.error === null && (
        <CheckedPatient check={check.data} choice={check.data.patientChoice ?? server.patientChoice} />
      )}
      {isChanging && (
        <ChangePatientDialog documentId={documentId} onClose={() => setIsChanging(false)} onDone={done} />
      )}
    </section>
  );
});

/**
 * The choice comes from the check if it names one and from the document otherwise. Only "new"
 * takes the first branch; any other value, or none, is shown as an existing patient.
 */
function CheckedPatient({ check, choice }: { check: PatientCheck; choice?: string }) {
  // Built once and placed on top in both branches, so a problem reported by the server is seen
  // whichever patient was chosen.
  const problem = check.problem && (
    <Alert color="red" p="xs" role="alert">
      {check.problem}
    </Alert>
  );
  if (choice === 'new') {
    // A missing list is treated like an empty one: the yellow box is left out. Candidates are only
    // a warning here; picking one goes through the dialog.
    const { possibleDuplicates = [] } = check;
    return (
      <>
        {problem}
        <Text fz="sm">New patient — registered from this document when it is assigned.</Text>
        {possibleDuplicates.length > 0 && (
          <Alert color="yellow" p="xs" title="This person may already be registered:">
            {possibleDuplicates.map(candidate => (
              <div key={candidate.id}>{candidateLine(candidate)}</div>
            ))}
            <Text fz="xs" mt={4}>
              Use “Change patient” to pick them, or confirm a new patient when you assign.
            </Text>
          </Alert>
        )}
      </>
    );
  }
  // Only a match of exactly true gives the green line. The hard differences are listed in the red
  // box, in the branch without a match.
  const { patient, identity } = check;
  // Small differences are listed under either result, so a patient who matches can still have
  // some.
  const soft = identity?.soft ?? [];
  return (
    <>
      {problem}
      {patient && (
        <Text fz="sm" fw={500}>
          {patientLine(patient)}
        </Text>
      )}
      {identity?.matches === true ? (
        <Text fz="sm" c="green.8">
          ✓ The paper matches this patient.
        </Text>
      ) : (
        <Alert color="red" p="xs" title="The paper does not match this patient:">
          {(identity?.hard ?? []).map(difference => (
            <div key={difference.field ?? difference.label}>{hardDifference(difference)}</div>
          ))}
          <Text fz="xs" mt={4}>
            Change the patient, or confirm it is the same person when you assign.
          </Text>
        </Alert>
      )}
      {soft.length > 0 && (
        <Text fz="xs" c="gray.7">
          Small differences (not blocking): {softDifferences(soft)}
        </Text>
      )}
    </>
  );
}
