/*
 * Shows the steps open to this person as cards in groups and carries them out. A step without
 * fields runs on the first press; any other opens its form, one at a time. Running a step
 * validates the entry, settles a counter-referral if there is one, and then sends the action with
 * the referral as the user knew it. Typed values are kept under a key for the referral and guarded
 * against leaving, until the step succeeds or the form is given up. Success resets all of this and
 * calls `onDone`.
 */
import { Button, Group } from '@mantine/core';
import {
  IconAlertTriangle,
  IconArrowsExchange,
  IconCalendar,
  IconCheck,
  IconChevronDown,
  IconChevronRight,
  IconChevronUp,
  IconFlag,
  IconHelp,
  IconUser,
  IconX,
} from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { isChangedMeanwhile } from '#core/http/decisions';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useJustChanged } from '#ui/data/useJustChanged';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import type { Referral } from '../services/referral';
import { referralsService } from '../services/referralsService';
import {
  ACTION_GROUPS,
  buildReferralActionPayload,
  REFERRAL_ACTIONS,
  type ReferralActionForm,
  validateReferralAction,
} from '../shared/referralActions';
import { EVENT_TITLES } from '../shared/referralEvents';
import { ActionFields } from './ActionFields';
import { settleReply } from './reply/settleReply';

const ACTION_ICONS: Readonly<Record<string, typeof IconCheck>> = {
  decline: IconX,
  cancel: IconX,
  request_info: IconHelp,
  redirect: IconArrowsExchange,
  assign: IconUser,
  schedule: IconCalendar,
  complete: IconFlag,
  record_outcome: IconFlag,
  no_show: IconAlertTriangle,
  mark_lost: IconAlertTriangle,
};

/**
 * What is kept of an unfinished step: which form was open, and its values.
 */
interface TypedStep {
  open: string;
  form: ReferralActionForm;
}

interface ReferralActionCardsProps {
  referral: Referral;
  question?: string;
  /** The reply is being written in its own place: completing would send another one. */
  isReplying?: boolean;
  onDone: () => void;
}

/**
 * A code without an entry or tone counts as not turning away.
 */
const turnsAway = (code: string) => ['warning', 'critical'].includes(REFERRAL_ACTIONS[code]?.tone ?? '');

/** The steps that the server lets this person take now, each with the form that it asks for. */
export function ReferralActionCards({
  referral,
  question,
  isReplying = false,
  onDone,
}: ReferralActionCardsProps) {
  // The id is part of the key, so text typed for one patient cannot come back in the case of
  // another.
  const place = `step of referral ${idOf(referral)}`;
  // Read once, when the component mounts: the states below start from it, and later typing must
  // not reset them.
  const [before] = useState(() => keptTyping<TypedStep>(place));
  const [open, setOpen] = useState(before?.open);
  const [form, setForm] = useState<ReferralActionForm>(before?.form ?? {});
  const [isTouched, setIsTouched] = useState(before !== undefined);
  // What is typed about a confidential referral is not handed over for keeping. Neither is an
  // untouched form.
  const forget = useKeptTyping(place, isTouched && !referral.confidential ? { open, form } : undefined);
  const guard = useUnsaved(isTouched);
  const top = useRef<HTMLDivElement>(null);
  // It is loaded anew while a form is open: what a colleague agreed since must not pass for known.
  const [seen, setSeen] = useState(referral);
  // Opens a form, or closes it with undefined. All four states change together: an old form must
  // not show up under a new step, and `seen` has to be the referral from which this form starts.
  const choose = (code: string | undefined) => {
    setOpen(code);
    setSeen(referral);
    setForm({});
    setIsTouched(false);
  };
  const perform = useAction(
    async (code: string, entered: ReferralActionForm) => {
      // A thrown problem takes the same way as a failed request, so it appears in the ActionError
      // and the form stays open.
      const problem = validateReferralAction(code, entered);
      if (problem) throw new Error(problem);
      const id = idOf(referral);
      const { counterReferral, savedReply } = entered;
      // The reply is settled before the action is sent, because the payload is built from the
      // settled one.
      const reply = counterReferral && (await settleReply(id, { form: counterReferral, saved: savedReply }));
      const settled = reply ? { ...entered, counterReferral: reply.form, savedReply: reply.saved } : entered;
      // If the action then fails, a second try starts from the settled reply and not from the
      // older values.
      if (reply) setForm(settled);
      // A form goes out with the referral as it was when the form opened, a step without a form
      // with the newest one.
      const known = code === open ? seen : referral;
      await referralsService.act(id, buildReferralActionPayload(code, settled), known);
      return code;
    },
    {
      done: code => EVENT_TITLES[code] ?? 'Saved',
      failed: 'The step could not be taken.',
      // Somebody else may have been faster.
      onFailed: error => void ((statusOf(error) || isChangedMeanwhile(error)) && onDone()),
      // The guard and the kept text are released first, as the entry is now stored. Then the form
      // closes, and the parent is told last.
      onDone: () => {
        guard.saved();
        forget();
        choose(undefined);
        // Its form was long: what follows from the step stands at the top.
        top.current?.scrollIntoView({ block: 'nearest' });
        onDone();
      },
    },
  );
  // An error from an earlier step would otherwise stand under the newly opened one. Pressing the
  // open card closes it. Both ways go through the guard, since `choose` discards what was typed.
  const press = (code: string) => {
    perform.clearError();
    if (REFERRAL_ACTIONS[code]?.fields.length === 0) void perform.run(code, {});
    else guard.leave(() => choose(code === open ? undefined : code));
  };

  const { availableActions = [] } = referral;
  // Somebody else may have taken the referral further: what is typed here stays, and the server says why not.
  const known = open && !availableActions.includes(open) ? [...availableActions, open] : availableActions;
  // Codes that have no entry here are left out, so the lookups below always find an action.
  const offered = known.filter(code => REFERRAL_ACTIONS[code] && !(isReplying && code === 'complete'));
  // A step without a form takes effect at one press. When the list has just changed, another card
  // may have moved under the pointer, so those buttons are locked meanwhile; cards that only open
  // a form stay usable.
  const hasMoved = useJustChanged(offered.join());
  // An action without a group goes to 'respond', and empty groups are dropped. In the sort a group
  // counts 1 if all its codes turn the patient away, otherwise 0. Such a group compared with a
  // mixed one gives 1 - 0 = 1 and moves behind it; equal groups keep the order of ACTION_GROUPS.
  const groups = ACTION_GROUPS.map(group => ({
    ...group,
    codes: offered.filter(code => (REFERRAL_ACTIONS[code]?.group ?? 'respond') === group.key),
  }))
    .filter(({ codes }) => codes.length > 0)
    // What leads on comes before what only turns the patient away.
    .sort((a, b) => Number(a.codes.every(turnsAway)) - Number(b.codes.every(turnsAway)));

  return (
    <div ref={top} className="rf-actions">
      {!open && <ActionError of={perform} mb={0} />}
      {isReplying && (
        <p className="rf-hint">Save or cancel the counter-referral before you complete the referral.</p>
      )}
      {groups.map(({ key, label, codes }) => (
        <section key={key} className="rf-actions" aria-label={label}>
          <h4>{label}</h4>
          {codes.map(code => {
            const action = REFERRAL_ACTIONS[code]!;
            const isOpen = code === open;
            const asks = action.fields.length > 0;
            const Icon = ACTION_ICONS[code] ?? IconCheck;
            const Mark = asks ? (isOpen ? IconChevronUp : IconChevronDown) : IconChevronRight;
            return (
              <div key={code} className="rf-action" data-tone={action.tone} data-open={isOpen || undefined}>
                <button
                  type="button"
                  aria-expanded={asks ? isOpen : undefined}
                  disabled={perform.busy || (hasMoved && !asks)}
                  onClick={() => press(code)}
                >
                  <Icon size={18} aria-hidden="true" />
                  <span>
                    <b>{action.label}</b>
                    <small>{action.desc}</small>
                  </span>
                  <Mark size={16} aria-hidden="true" />
                </button>
                {isOpen && (
                  <form
                    className="rf-fields"
                    noValidate
                    onSubmit={event => {
                      // Without this the browser would submit the form itself and load the page
                      // anew.
                      event.preventDefault();
                      // An entry that an input refused never reached `form`, so sending now would
                      // leave it out unnoticed.
                      if (!holdsRefusedEntry(event.currentTarget)) void perform.run(code, form);
                    }}
                  >
                    <ActionFields
                      action={action}
                      referral={referral}
                      question={question}
                      form={form}
                      disabled={perform.busy}
                      change={changes => {
                        // Merges into the newest state, not the one of this render, so that
                        // changes in quick succession do not undo each other.
                        setForm(before => ({ ...before, ...changes }));
                        // The reply that was written before is no change, and neither is an emptied choice.
                        const isNew = form.counterReferral || !changes.counterReferral;
                        // `{ outcomeCode: '' }` holds no truthy value and does not mark the form
                        // as touched, but it does not clear an earlier mark either.
                        if (isNew && Object.values(changes).some(Boolean)) setIsTouched(true);
                      }}
                    />
                    {action.warn && (
                      <p className="rf-note" data-kind="warn">
                        {action.warn}
                      </p>
                    )}
                    <ActionError of={perform} mb={0} />
                    <Group justify="flex-end" gap="xs">
                      <Button
                        size="xs"
                        variant="default"
                        disabled={perform.busy}
                        onClick={() => guard.leave(() => choose(undefined))}
                      >
                        Back
                      </Button>
                      <Button
                        type="submit"
                        size="xs"
                        color={action.tone === 'critical' ? 'red' : undefined}
                        loading={perform.busy}
                      >
                        {action.label}
                      </Button>
                    </Group>
                  </form>
                )}
              </div>
            );
          })}
        </section>
      ))}
    </div>
  );
}
