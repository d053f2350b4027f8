/*
 * Shows the people a caller may already be and lets the desk settle who it is: book for one of
 * them, check an ID, go back to the fields or book anyway. Candidates, draft and busy state belong
 * to the form handed in, so an ID check adds its finds there and the list, title and buttons
 * follow on the next render. The ID check keeps its own number and outcome, which are gone once
 * this view is left.
 */
import { Alert, Button, Select, SimpleGrid, Stack, Text, TextInput, Title } from '@mantine/core';
import { useState } from 'react';
import type { Duplicate } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { PatientPicture } from '#areas/patients/shared/PatientPicture';
import {
  candidateDetails,
  candidateName,
  DUPLICATE_MATCH_BADGES,
  duplicateWords,
  IDENTITY_DOCUMENT_TYPES,
  matchKind,
} from './callInRules';
import type { CallInForm } from './useCallInForm';

interface DuplicatePatientsProps {
  form: CallInForm;
  /** The caller is this patient. */
  onKnown?: (patient: Duplicate) => void;
}

/** Shows who the caller may be, before a second record of one person comes about. */
export function DuplicatePatients({ form, onKnown }: DuplicatePatientsProps) {
  // Worked out anew on each render, so people added by the ID check can turn the family wording
  // into a warning.
  const words = duplicateWords(form.candidates);
  return (
    <Stack gap="md">
      <div>
        <Title order={3}>{words.title}</Title>
        <Text size="sm" c="dimmed" mt={4}>
          {words.text}
        </Text>
      </div>
      <div>
        {form.candidates.map(candidate => (
          <Candidate key={candidate._id} candidate={candidate} onKnown={onKnown} />
        ))}
      </div>
      <GovernmentIdCheck onFound={form.addCandidates} />
      {form.emailOf && (
        <TextInput
          label="Email of the caller"
          description={`From the record of ${candidateName(form.emailOf)}: change or empty it if the caller is somebody else.`}
          value={form.draft.callerEmail}
          onChange={event => form.change({ callerEmail: event.currentTarget.value })}
        />
      )}
      <div className="bk-foot">
        <Button variant="default" disabled={form.busy} onClick={form.backToForm}>
          Back to form
        </Button>
        <Button
          color={words.isFamily ? 'good' : 'warning'}
          loading={form.busy}
          onClick={() => void form.bookAnyway()}
        >
          {words.proceed}
        </Button>
      </div>
    </Stack>
  );
}

/**
 * The button needs a handler, a patient of the current facility and one who isn't recorded as
 * deceased; anybody else is shown for comparison alone. The badge appears just for the match kinds
 * that have one.
 */
function Candidate({
  candidate,
  onKnown,
}: Pick<DuplicatePatientsProps, 'onKnown'> & { candidate: Duplicate }) {
  const name = candidateName(candidate);
  const kind = matchKind(candidate);
  return (
    <div className="bk-candidate">
      <PatientPicture name={name} photo={candidate.profilePhoto} size={40} />
      <div>
        <Text size="sm" fw={600}>
          {name}
        </Text>
        <Text size="xs" c="dimmed" className="bk-details">
          {candidateDetails(candidate)}
        </Text>
      </div>
      {DUPLICATE_MATCH_BADGES.has(kind) && <DUPLICATE_MATCH_BADGES.Badge of={kind} />}
      {onKnown && candidate.atCurrentFacility && !candidate.isDeceased && (
        <Button
          size="xs"
          variant="default"
          aria-label={`Book for ${name}`}
          onClick={() => onKnown(candidate)}
        >
          Book for this patient
        </Button>
      )}
    </div>
  );
}

/**
 * No outcome at all means that nothing was asked yet or the entry has changed since; an empty
 * `found` is an answer, `failed` is none.
 */
type Outcome = { found: readonly Duplicate[] } | { failed: true };

function GovernmentIdCheck({ onFound }: { onFound: (found: readonly Duplicate[]) => void }) {
  const [type, setType] = useState<string | null>(null);
  const [number, setNumber] = useState('');
  const [checking, setChecking] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();
  // Nothing is found while no type is chosen, and the number field then falls back to 'Enter ID'.
  const example = IDENTITY_DOCUMENT_TYPES.find(({ value }) => value === type)?.example;

  // Both inputs and the button are locked while the question runs, so the answer belongs to the
  // number still on screen and no second check overtakes it.
  const check = async () => {
    setChecking(true);
    try {
      // Not blank here, as the button is disabled until the number has more than spaces.
      const found = await patientService.findDuplicates({ identifier: number.trim() });
      setOutcome({ found });
      onFound(found);
    } catch {
      // Leaves the candidates as they were; the desk can press the button again with the same
      // number.
      setOutcome({ failed: true });
    } finally {
      // Runs after success and failure alike, or the inputs would stay locked.
      setChecking(false);
    }
  };
  return (
    <Stack gap="xs" className="bk-box">
      <Text size="sm" fw={600}>
        Verify with Government ID
      </Text>
      <Text size="xs" c="dimmed">
        If you’re unsure whether the caller is an existing patient, ask for their government ID to confirm.
      </Text>
      <SimpleGrid cols={{ base: 1, xs: 3 }} style={{ alignItems: 'end' }}>
        <Select
          label="ID Type"
          placeholder="Select type..."
          data={IDENTITY_DOCUMENT_TYPES.map(({ value, label }) => ({ value, label }))}
          value={type}
          disabled={checking}
          onChange={next => {
            setType(next);
            setOutcome(undefined);
          }}
        />
        <TextInput
          label="ID Number"
          placeholder={example ?? 'Enter ID'}
          value={number}
          disabled={checking}
          onChange={event => {
            setNumber(event.currentTarget.value);
            // The outcome spoke of the former number, and would otherwise be read as one about the
            // new.
            setOutcome(undefined);
          }}
        />
        <Button variant="default" disabled={!number.trim() || checking} onClick={() => void check()}>
          {checking ? 'Checking...' : 'Check ID'}
        </Button>
      </SimpleGrid>
      {outcome && <IdOutcome outcome={outcome} />}
    </Stack>
  );
}

function IdOutcome({ outcome }: { outcome: Outcome }) {
  // An unanswered question proves nobody new.
  if ('failed' in outcome)
    return <Alert color="warning">The ID could not be checked. Please try again.</Alert>;
  // An empty list means nobody was found. The test for `failed` has to come first, since a failed
  // outcome has no `found` to look at.
  if (outcome.found.length === 0)
    return <Alert color="good">No match found for this ID — this caller may be a new patient.</Alert>;
  const names = outcome.found.map(candidateName).join(', ');
  return <Alert color="red">This ID matches: {names} — this caller is likely already registered.</Alert>;
}
