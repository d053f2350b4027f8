/*
 * Draws the inputs that a referral step lists in its fields, in the order of that list. The form
 * lives with the caller: each input shows a value from it and sends back only the part that
 * changed. Two inputs need more than that. The choice of a person keeps the found person beside
 * the id, and the reply loads its earlier text before it shows a form.
 */
import { Select, Textarea, TextInput } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { asText, idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import type { Referral } from '../services/referral';
import { referralsService } from '../services/referralsService';
import type { ActionField, ReferralAction, ReferralActionForm } from '../shared/referralActions';
import { DECLINE_REASONS, OUTCOME_SOURCES, REFERRAL_OUTCOMES } from '../vocabulary';
import { RedirectTarget } from './RedirectTarget';
import { CounterReferralFields } from './reply/CounterReferralFields';

export interface ActionFieldsProps {
  action: ReferralAction;
  referral: Referral;
  /** What the other side asked and waits for. */
  question?: string;
  form: ReferralActionForm;
  change: (changes: Partial<ReferralActionForm>) => void;
  disabled: boolean;
}

type TextName = 'notes' | 'question' | 'answer' | 'teleconsultLink';

/** The inputs that one step asks for. */
export function ActionFields(props: ActionFieldsProps) {
  const { action, form, change, disabled, question } = props;
  const box = (name: TextName, label: string, rows = 3) => (
    <Textarea
      label={label}
      autosize
      minRows={rows}
      maxRows={10}
      disabled={disabled}
      value={form[name] ?? ''}
      onChange={event => change({ [name]: event.currentTarget.value })}
    />
  );
  const choice = (
    name: 'reasonCode' | 'outcomeCode' | 'outcomeSource',
    label: string,
    data: { value: string; label: string }[],
  ) => (
    <Select
      label={label}
      placeholder="Choose…"
      disabled={disabled}
      data={data}
      value={form[name] || null}
      onChange={value => change({ [name]: value ?? '' })}
    />
  );
  // Each entry is a function, so only the inputs that the step names are built. The Record type
  // makes a new ActionField without an entry here a type error.
  const fields: Record<ActionField, () => ReactNode> = {
    notes: () => box('notes', action.noteLabel ?? 'Note', 2),
    question: () => box('question', 'Question'),
    answer: () => (
      <>
        {question && <p className="rf-note">“{question}”</p>}
        {box('answer', 'Answer')}
      </>
    ),
    reasonCode: () => choice('reasonCode', 'Reason', DECLINE_REASONS.options),
    outcomeCode: () => choice('outcomeCode', 'Outcome', REFERRAL_OUTCOMES.options),
    outcomeSource: () => choice('outcomeSource', 'How you know', OUTCOME_SOURCES.options),
    assigneeId: () => <Assignee {...props} />,
    scheduledAt: () => (
      <DateTimeInput
        label="Appointment"
        min={serverNow()}
        max=""
        disabled={disabled}
        value={form.scheduledAt ?? ''}
        onChange={event => change({ scheduledAt: event.target.value })}
      />
    ),
    teleconsult: () => (
      <>
        <TextInput
          label="Link to a remote consultation"
          placeholder="https://"
          disabled={disabled}
          value={form.teleconsultLink ?? ''}
          onChange={event => change({ teleconsultLink: event.currentTarget.value })}
        />
        <DateTimeInput
          label="When"
          max=""
          disabled={disabled}
          value={form.teleconsultAt ?? ''}
          onChange={event => change({ teleconsultAt: event.target.value })}
        />
      </>
    ),
    destination: () => (
      <RedirectTarget
        form={form}
        change={change}
        disabled={disabled}
        priority={props.referral.priority}
        from={props.referral.referredToDepartmentId}
      />
    ),
    counterReferral: () => <Reply {...props} />,
  };
  // The functions in `fields` are new at every render. They are passed to Field as a prop, because
  // using one as a component would make React mount the input anew at each keystroke and lose the
  // focus. Field also gives a drawn input its own place in the tree, keyed by name.
  return action.fields.map(name => <Field key={name} draw={fields[name]} />);
}

const Field = ({ draw }: { draw: () => ReactNode }) => draw();

function Assignee({ change, disabled }: ActionFieldsProps) {
  // The form holds only the id, but the search box has to show the whole person, so that is kept
  // here.
  const [person, setPerson] = useState<FoundStaff | null>(null);
  return (
    <StaffSearch
      label="Who takes it"
      disabled={disabled}
      value={person}
      onChange={found => {
        setPerson(found);
        change({ assigneeId: asText(found?.userId) || idOf(found) });
      }}
    />
  );
}

/**
 * The reply begins with what was written before. As long as that is not known, there is no form: sending it would
 * put an empty reply in the place of the written one.
 */
function Reply({ referral, form, change, disabled }: ActionFieldsProps) {
  const id = idOf(referral);
  // A form that already holds a reply, such as one restored after leaving the page, counts as
  // begun. Loading then would overwrite what was typed.
  const [isBegun, setIsBegun] = useState(form.counterReferral !== undefined);
  const saved = useLoaded({
    choice: [id],
    when: !isBegun,
    load: async signal => {
      const reply = await referralsService.getCounterReferral(id, signal);
      // From here on `when` is false, so later renders do not load the reply over the user's
      // changes.
      setIsBegun(true);
      // `savedReply` keeps the answer as it came, so that sending can compare it with the edited
      // copy. Only the copy gets today's date when `seenAt` is missing. If there was no reply, the
      // copy starts with that date alone.
      change({ counterReferral: { ...reply, seenAt: reply?.seenAt ?? today() }, savedReply: reply });
      return true;
    },
  });
  // An error counts only before the form has begun; afterwards it must not take the place of typed
  // text.
  if (saved.error !== null && !isBegun) {
    return (
      <LoadFailed
        what="What was written before could not be loaded."
        error={saved.error}
        onRetry={saved.reload}
        busy={saved.refreshing}
      />
    );
  }
  if (!form.counterReferral) return <p role="status">Loading…</p>;
  return (
    <CounterReferralFields
      form={form.counterReferral}
      onChange={counterReferral => change({ counterReferral })}
      disabled={disabled}
      allowReturn={referral.pathway !== 'internal'}
      returnTo={referral.referredFromFacilityName}
    />
  );
}
