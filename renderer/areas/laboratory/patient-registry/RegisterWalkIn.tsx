/*
 * Takes the details of somebody who walks in, searches the index for them, and registers them once
 * an answer for exactly these details is there. The outer component only counts registrations and
 * keeps the last outcome; the inner form holds the draft and the search result. Whether a search
 * result still applies is worked out at each render by comparing the details searched for with
 * those in the fields. A registration returns its answer, which becomes a notice and then the
 * outcome line above the next, empty form.
 */
import { Button, Group, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { dateOnly, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { AiInsightCallout } from '#ui/feedback/AiInsightCallout';
import { DateInput } from '#ui/inputs/DateInput';
import { type MatchAnswer, patientIndexService, type WalkIn } from '../services/patientIndexService';
import { CandidateList } from './CandidateList';
import {
  checkWalkIn,
  hasOtherName,
  isSamePerson,
  MATCH_DECISIONS,
  NEW_WALK_IN,
  registrationNotice,
  registrationOutcome,
} from './registryRules';

const GENDERS = [
  { value: 'male', label: 'Male' },
  { value: 'female', label: 'Female' },
  { value: 'other', label: 'Other' },
];

interface RegisterWalkInProps {
  reload: { reload: () => Promise<void> };
  /** Decides about doubtful cases, too. */
  isReviewer: boolean;
}

/** First the index is searched; only who was looked for can be registered. */
export function RegisterWalkIn(props: RegisterWalkInProps) {
  // The count is the key of the form, so raising it makes React mount a new one with fresh state.
  // The outcome lives out here because it has to outlast that. A key made from the outcome would
  // fail when two registrations in a row give the same text.
  const [last, setLast] = useState({ count: 0, outcome: '' });
  // Nothing of somebody who is registered is left for the next one.
  return (
    <WalkInForm
      key={last.count}
      {...props}
      outcome={last.outcome}
      onRegistered={outcome => setLast({ count: last.count + 1, outcome })}
    />
  );
}

interface WalkInFormProps extends RegisterWalkInProps {
  /** What became of the person before. */
  outcome: string;
  onRegistered: (outcome: string) => void;
}

function WalkInForm({ reload, isReviewer, outcome, onRegistered }: WalkInFormProps) {
  // The answer is stored with the person it was given for, because the fields can be edited during
  // the search and after it.
  const [found, setFound] = useState<{ person: WalkIn; answer: MatchAnswer }>();
  const prompt = usePrompt();
  const draft = useDraft<WalkIn, MatchAnswer>({
    first: NEW_WALK_IN,
    check: checkWalkIn,
    async save(person) {
      const answer = await patientIndexService.matchPatient(person);
      setFound({ person, answer });
      return answer;
    },
    done: false,
    failed: 'Match failed',
  });
  const { values, field } = draft;
  // What was found for a former spelling says nothing about this one.
  const match = found && isSamePerson(found.person, values) ? found.answer : undefined;
  // The outcome of the person before is shown only while the form is untouched; the first
  // character typed for the next one hides it.
  const said = isSamePerson(values, NEW_WALK_IN) ? outcome : '';
  // Only a clear match with a candidate needs a question first. For the other decisions the
  // details go straight to the service, whose answer says what became of them.
  const registerAsked = async () => {
    const [best] = match?.candidates ?? [];
    if (match?.decision === 'match' && best) {
      const born = best.dateOfBirth ? `, ${formatDay(dateOnly(best.dateOfBirth))}` : '';
      if (hasOtherName(values, best))
        throw new Error(
          `Not registered: the index takes ${values.firstName} for ${best.name}${born}. Twins share nearly everything. Register them at the front desk as a patient of their own.`,
        );
      const isIt = await prompt.confirm({
        title: `Use the record of ${best.name}${born}?`,
        message: 'All that is found then stands in this record.',
        confirmLabel: 'It is the same person',
        cancelLabel: 'Go back',
      });
      // Going back has to throw: a normal return would be taken for a registration, and done and
      // onDone both read the answer from it.
      if (!isIt) throw new Error('Nobody was registered.');
    }
    // The details sent are returned along with the answer, so that onDone can tell whether the
    // form still holds this person.
    return { answer: await patientIndexService.registerPatient(values), person: values };
  };
  const register = useAction(registerAsked, {
    done: ({ answer }) => registrationNotice(answer),
    failed: 'Registration failed',
    reload,
    // The form is emptied only if it still shows the person just registered. If "Mary" was sent
    // and the fields say "John" by now, John's details stay.
    onDone: ({ answer, person }) => {
      // Whoever is next may be typed already, and searched for.
      if (isSamePerson(person, values)) onRegistered(registrationOutcome(answer, isReviewer));
    },
  });
  return (
    <form onSubmit={draft.submit} noValidate>
      <ActionError of={draft} />
      <ActionError of={register} />
      <div className="ed-fields" style={{ marginTop: 0, alignItems: 'start' }}>
        <TextInput label="First name" withAsterisk {...field('firstName')} />
        <TextInput label="Last name" withAsterisk {...field('lastName')} />
        <DateInput label="Date of birth" {...field('dateOfBirth')} />
        <Select label="Gender" withAsterisk data={GENDERS} {...field('gender')} />
        <TextInput label="Phone number" type="tel" {...field('phoneNumber')} />
        <TextInput label="National ID" {...field('nationalId')} />
        <TextInput label="Village" {...field('village')} />
        <TextInput label="Email" type="email" {...field('email')} />
      </div>
      <Group gap="sm" mb="md">
        <Button type="submit" variant={match ? 'default' : 'filled'} loading={draft.busy}>
          Search MPI
        </Button>
        <Button
          disabled={!match || draft.busy}
          variant={match ? 'filled' : 'default'}
          loading={register.busy}
          onClick={() => void register.run()}
        >
          Register (server decides)
        </Button>
        {!match && !said && (
          <Text size="sm" c="dimmed">
            Search first: the person may be known already.
          </Text>
        )}
      </Group>
      {match && (
        <section aria-label="Match result">
          <Group gap="xs" mb="xs">
            <span>Match result:</span>
            <MATCH_DECISIONS.Badge of={MATCH_DECISIONS.has(match.decision) ? match.decision : 'new'} />
            <Text size="sm">best score {Math.round((match.bestScore ?? 0) * 100)}%</Text>
          </Group>
          <CandidateList candidates={match.candidates ?? []} />
          <AiInsightCallout title="AI Match Note" text={match.aiAssessment} />
        </section>
      )}
      {said && (
        <Text fw={500} role="status">
          {said}
        </Text>
      )}
    </form>
  );
}
