/*
 * Reveals who is behind a study ID, in exchange for a stated reason. The card has three faces,
 * tried in this order: the identity if it was already fetched, a plain refusal for anybody outside
 * the trial's team, and otherwise the form that asks why. Submitting the form sends the reason
 * with the request, and the answer goes into the component's state, which alone decides that the
 * first face is shown. Hiding clears that state, so seeing the identity again takes a new reason
 * and a new request.
 */
import { Button, TextInput } from '@mantine/core';
import { IconEyeOff, IconPhone } from '@tabler/icons-react';
import { useState } from 'react';
import { ageOf, dateOnly, formatDay, formatTime } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { PageCard } from '#ui/page/PageCard';
import type { Identity } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';

/**
 * What was revealed, why and when. The reason is kept as it was sent, because the input is emptied
 * afterwards while the card goes on quoting it.
 */
interface Shown {
  who: Identity;
  reason: string;
  since: number;
}

interface IdentityCardProps {
  candidateId: string;
  studyId: string;
  /** They have died or withdrawn: who it is may be needed for safety, their telephone number by nobody. */
  isNotCalled: boolean;
}

/**
 * Who a candidate is, for whoever has said why they need to know. It is held here alone and goes with the card: nothing
 * else of the page may get it.
 */
export function IdentityCard({ candidateId, studyId, isNotCalled }: IdentityCardProps) {
  const { me } = useResearch();
  const [reason, setReason] = useState('');
  const [shown, setShown] = useState<Shown>();
  const show = useAction(
    async (why: string) => {
      // Nothing below runs if this fails: the form stays, the typed reason is still in it for
      // another try, and the error appears above the input.
      const who = await researchService.identity(candidateId, why);
      setShown({ who, reason: why, since: Date.now() });
      setReason('');
    },
    { done: false },
  );
  if (shown) {
    const { name, dateOfBirth, sex, number, phone } = shown.who;
    // Can be undefined, and then the bracket is left out: a known age of 54 adds " (54 y)" to the
    // date of birth. Without a date, `born` is empty and the filter below drops it from the line.
    const age = ageOf(dateOfBirth);
    const born =
      dateOfBirth && `${formatDay(dateOnly(dateOfBirth))}${age === undefined ? '' : ` (${age} y)`}`;
    return (
      <PageCard title="Who this is">
        <div className="rs-identity">
          <p className="rs-name">{name || 'No name on record'}</p>
          <p>{[born, capital(sex), number].filter(Boolean).join(' · ')}</p>
          {!isNotCalled && (
            <p className="rs-phone">
              <IconPhone size={18} aria-hidden="true" /> {phone || 'No telephone number'}
            </p>
          )}
          <Button
            variant="default"
            leftSection={<IconEyeOff size={16} />}
            onClick={() => setShown(undefined)}
          >
            Hide again
          </Button>
          <small>
            Shown to you since {formatTime(shown.since)}: “{shown.reason}”. Hidden when you leave this page.
          </small>
        </div>
      </PageCard>
    );
  }
  // To ask in vain counts against whoever does it.
  if (!me.memberships.some(each => each.studyId === studyId))
    return <PageCard title="Who this is">Only the study team of this trial can see it.</PageCard>;
  return (
    <PageCard title="Who this is" tools={<IconEyeOff size={18} aria-hidden="true" />}>
      <form
        className="rs-identity"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the state.
          event.preventDefault();
          // The same test as on the button, so a reason of blanks alone sends nothing. The trimmed
          // text is what gets sent and later quoted.
          if (reason.trim()) void show.run(reason.trim());
        }}
      >
        <p>Name, number and phone are hidden.</p>
        <ActionError of={show} mb={0} />
        <TextInput
          label="Why do you need them?"
          withAsterisk
          placeholder="e.g. To ask the open question"
          maxLength={500}
          autoComplete="off"
          value={reason}
          onChange={event => setReason(event.currentTarget.value)}
        />
        <Button type="submit" variant="light" disabled={!reason.trim()} loading={show.busy}>
          Show identity
        </Button>
        <small>
          The reason goes into the audit log with your name: no names, numbers or addresses in it.
        </small>
      </form>
    </PageCard>
  );
}
