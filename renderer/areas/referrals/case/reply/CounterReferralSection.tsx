/*
 * Shows what the receiving side reported back on a referral and lets the entitled facility write
 * or amend it. The draft is the switch between reading and editing: it sits in component state and
 * is mirrored into a store keyed by user and referral, so closing the section does not lose it.
 * Saving validates the draft, settles it against what the server holds now, sends the payload, and
 * on success drops the draft and tells the parent. Who may write follows from facility, channel
 * and status.
 */
import { Button } from '@mantine/core';
import { useEffect, useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { getCurrentUser, getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { keep, keptValue } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { FactList } from '#ui/page/FactList';
import type { CounterReferral, Referral } from '../../services/referral';
import { receivingFacilityOf, referralsService } from '../../services/referralsService';
import {
  buildCounterReferralPayload,
  COUNTER_REFERRAL_FIELDS,
  validateCounterReferral,
} from '../../shared/counterReferralRules';
import { dotted } from '../../shared/joinedText';
import { useRefreshed } from '../../shared/useRefreshed';
import { CaseSection } from '../CaseSection';
import { FormFoot } from '../FormFoot';
import { CounterReferralFields } from './CounterReferralFields';
import { OverseasSummaryFill } from './OverseasSummaryFill';
import { type ReplyDraft, settleReply } from './settleReply';

/** Whoever signs in after an ended session must not find a colleague's. */
const placeOf = (referralId: string) => `reply of ${idOf(getCurrentUser())} to referral ${referralId}`;

/** A reply that is not saved yet, until its author signs out: closing the case does not lose it. */
const counterReferralDrafts = {
  get: (referralId: string) => keptValue<ReplyDraft | undefined>(placeOf(referralId)),
  // Storing undefined is how a draft is dropped after saving or discarding.
  set: (referralId: string, draft: ReplyDraft | undefined) => keep(placeOf(referralId), draft),
};

/**
 * Statuses in which the sending facility may type in the slip of an external referral; for other
 * channels REPLYING decides. Both contain 'closed', so closing alone does not stop an amendment.
 */
const SLIP_IN = ['sent', 'received', 'pending', 'closed'];
const REPLYING = ['accepted', 'scheduled', 'arrived', 'in_care', 'completed', 'closed', 'discharged'];

/**
 * Outside these statuses the list of steps is not consulted, so a completed internal referral does
 * not count as the sender's own.
 */
const UNFINISHED = ['accepted', 'scheduled', 'arrived', 'in_care'];
/**
 * With ['cancel', 'answer_info'] an unfinished internal referral counts as the sender's own; one
 * further step outside this list makes it the receiver's. An empty list passes `every` and counts
 * as the sender's, while a missing list gives undefined and does not.
 */
const OF_THE_SENDER = ['cancel', 'close', 'answer_info'];

/** Within one facility only the steps tell the departments apart: the sender may take none that leads on. */
const isSendersOwn = ({ pathway, status = '', availableActions }: Referral): boolean =>
  pathway === 'internal' &&
  UNFINISHED.includes(status) &&
  availableActions?.every(action => OF_THE_SENDER.includes(action)) === true;

/** The receiver replies; from outside the network the sender types the returned slip in. */
function mayReply(referral: Referral, here: string | null | undefined): boolean {
  // A missing status becomes an empty text, which is in neither list, so no reply is possible.
  const { channel, status = '', referredFromFacility } = referral;
  // Without a current facility the comparisons below could match two missing values, hence the
  // early refusal.
  if (!here || isSendersOwn(referral)) return false;
  return channel === 'external'
    ? referredFromFacility === here && SLIP_IN.includes(status)
    : receivingFacilityOf(referral) === here && REPLYING.includes(status);
}

interface CounterReferralSectionProps {
  referral: Referral;
  refreshKey?: unknown;
  onChanged: () => void;
  /**
   * Also told false when the section goes away, so a parent is not left believing that somebody is
   * still editing.
   */
  onEditingChange?: (isEditing: boolean) => void;
}

/**
 * Compares what would be sent rather than the raw forms, so a difference that the payload leaves
 * out does not count as something written.
 */
const isSame = (one: CounterReferral, other: CounterReferral): boolean =>
  JSON.stringify(buildCounterReferralPayload(one)) === JSON.stringify(buildCounterReferralPayload(other));

/** What the other side found and did. */
export function CounterReferralSection(props: CounterReferralSectionProps) {
  const { referral, refreshKey, onChanged, onEditingChange } = props;
  const id = idOf(referral);
  const isOutside = referral.channel === 'external';
  const mayEdit = mayReply(referral, getFacilityId());
  const typed = `reply to referral ${id}`;
  // The initialiser runs once per mount, so the draft belongs to the referral the section was
  // mounted with. The store is asked first and the kept typing second; without a form in either,
  // the section opens for reading.
  const [draft, setDraft] = useState((): ReplyDraft | undefined => {
    const { form, saved } = counterReferralDrafts.get(id) ?? keptTyping<ReplyDraft>(typed) ?? {};
    return form && { form, saved };
  });
  // For a confidential referral undefined is passed instead of the draft, so its text is not
  // handed over here.
  const forget = useKeptTyping(typed, referral.confidential ? undefined : draft);
  // Null means the server answered and there is no reply; undefined means no answer yet. The early
  // return further down depends on the difference.
  const reply = useLoaded({
    choice: [id],
    // Nothing written yet is an answer too.
    load: async signal => (await referralsService.getCounterReferral(id, signal)) ?? null,
  });
  useRefreshed(reply, refreshKey);
  // A draft outlives the right to edit: if the status moves on, it stays in state but the section
  // shows the reading view.
  const isEditing = draft !== undefined && mayEdit;
  // The cleanup runs before each new report as well as on unmount, so a callback that changes on
  // every render would make the parent hear false and then true each time.
  useEffect(() => {
    onEditingChange?.(isEditing);
    return () => onEditingChange?.(false);
  }, [isEditing, onEditingChange]);

  const { confirm } = usePrompt();
  // State and store change together; setting the state alone would let the old draft come back at
  // the next mount.
  const edit = (next: ReplyDraft | undefined) => {
    counterReferralDrafts.set(id, next);
    setDraft(next);
  };
  // The spread keeps `saved`, the base that settleReply compares with.
  const write = (form: CounterReferral) => edit({ ...draft, form });
  const save = useAction(
    async (entered: ReplyDraft) => {
      const problem = validateCounterReferral(entered.form);
      if (problem) throw new Error(problem);
      const settled = await settleReply(id, entered);
      // Kept before the request goes out: if saving fails, the next attempt starts from the parts
      // already chosen and the newer base.
      edit(settled);
      const { form } = settled;
      return referralsService.saveCounterReferral(
        id,
        buildCounterReferralPayload({ ...form, returnForFollowUp: false }),
      );
    },
    {
      reload: reply,
      done: 'Counter-referral saved',
      failed: 'Could not save the counter-referral.',
      onDone: () => {
        // The draft has to go before the parent is told, since clearing it is what returns the
        // section to reading.
        forget();
        edit(undefined);
        onChanged();
      },
    },
  );
  const cancel = async () => {
    // Spreading null adds nothing, so a new draft that nobody has typed in equals the empty reply
    // and can be cancelled without a question.
    const isWritten = draft && !isSame(draft.form, { ...reply.data, returnForFollowUp: false });
    const sure =
      !isWritten ||
      (await confirm({
        title: 'Discard this reply?',
        message: 'What you entered here has not been saved.',
        confirmLabel: 'Discard',
        cancelLabel: 'Keep editing',
        danger: true,
      }));
    if (!sure) return;
    edit(undefined);
    // Otherwise the error of a failed save would greet whoever opens the form next.
    save.clearError();
  };
  // Before it is accepted there is hardly ever one: room for it would be taken, and given back under the pointer.
  const isHardlyAny = reply.data === undefined && reply.loading && !REPLYING.includes(referral.status ?? '');
  // While a 'sent' referral is loading, a reader without the right to write sees nothing; for an
  // 'accepted' one the section shows at once. A failed load leaves the data undefined and loading
  // over, so the error still gets its place. The return must stay below the hooks, which have to
  // run in the same order on every render.
  if ((reply.data === null || isHardlyAny) && !mayEdit) return null;

  const nothingYet = isOutside
    ? 'When the reply slip comes back, type it in here.'
    : 'Not written yet. It is sent to the referring facility when you complete the referral.';
  return (
    <CaseSection title="Counter-referral" sub={isEditing && 'Draft — not saved yet.'}>
      <Loaded from={reply} failed="The counter-referral could not be loaded.">
        {saved =>
          isEditing ? (
            <>
              {isOutside && (
                <OverseasSummaryFill
                  patientId={referral.patientId || idOf(referral.patient)}
                  form={draft.form}
                  onFill={write}
                  disabled={save.busy}
                />
              )}
              <CounterReferralFields form={draft.form} onChange={write} disabled={save.busy} />
              <ActionError of={save} mt="md" />
              <FormFoot submit="Save" busy={save.busy} onCancel={cancel} onSubmit={() => save.run(draft)} />
            </>
          ) : (
            <>
              {saved ? <Reply of={saved} /> : <p className="rf-hint">{nothingYet}</p>}
              {mayEdit && (
                <div className="rf-tools">
                  <Button
                    size="xs"
                    variant="default"
                    onClick={() =>
                      edit({ form: { ...saved, returnForFollowUp: false }, saved: saved ?? undefined })
                    }
                  >
                    {saved ? 'Amend' : isOutside ? 'Type in the reply slip' : 'Write now'}
                  </Button>
                </div>
              )}
            </>
          )
        }
      </Loaded>
    </CaseSection>
  );
}

function Reply({ of: reply }: { of: CounterReferral }) {
  const { seenAt, authorName, source, reviewDate, admissionId } = reply;
  return (
    <>
      <p className="rf-hint">
        {dotted(
          seenAt && `Seen ${formatDay(seenAt, 'short')}`,
          authorName && `by ${authorName}`,
          source === 'manual_entry' && 'from the returned reply slip',
          reviewDate && `review ${formatDay(reviewDate, 'short')}`,
        )}
      </p>
      <FactList
        facts={COUNTER_REFERRAL_FIELDS.map(({ key, label, rows }) => [label, asText(reply[key]), rows > 1])}
      />
      {admissionId && (
        <p className="rf-hint">The discharge summary of the admission is on the patient’s record.</p>
      )}
    </>
  );
}
