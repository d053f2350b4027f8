/*
 * Shows where a patient came from, their follow-ups and the attempts to reach them, and lets the
 * staff plan, decide and log. Follow-ups are loaded once in the tab and shared: the list shows
 * them, the schedule form compares a new day with them, and the notice about an unexpected patient
 * is worked out from them. Marking one as missed opens the schedule form, which is why the tab
 * holds that state. After a change both the list concerned and the record around are reloaded. The
 * contact log below waits for the follow-ups, so that its form doesn't move under the user's hand.
 */
import { Alert, Button, Group, Select, Text, TextInput } from '@mantine/core';
import { IconPhone } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatPhoneForDisplay } from '#core/display/phones';
import { formatDateTime, hospitalDay } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { FactList } from '#ui/page/FactList';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { InlineForm } from '#ui/record/InlineForm';
import { contactAttempt } from '../services/contactAttempt';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { EnrolmentFollowUp } from '../services/workspace/enrolments';
import { daysLate, dueDay } from '../shared/workspaceRules';
import { DEPARTMENT_MEMBER_ROLES, ENROLMENT_SOURCES } from '../vocabulary';
import { dueMoment, isDue, isPast, isPlannedTwice, openingText, PAST_DAY, twiceText } from './followUpRules';
import { ClosedNote, Part } from './Part';
import type { RecordTabProps } from './recordTabs';
import { CONTACT_CHANNELS, CONTACT_OUTCOMES, FOLLOW_UP_STATUSES, FOLLOW_UP_TYPES } from './recordWords';

/** A follow-up with whose it is, for the question before it is decided. */
interface Expected extends EnrolmentFollowUp {
  /**
   * The actions are built once outside the component, so they can't see its props. The ids, the
   * patient's name and the way back to the form travel with each follow-up instead.
   */
  departmentId: string;
  enrolmentId: string;
  patient: string;
  /** Asks for the day on which they are expected instead. */
  planAgain: () => void;
}

/**
 * Fixes the type once, so that the callbacks of both actions know what they are given.
 */
const step = statusActionOf<Expected>();
/**
 * Takes the status first and the follow-up later, which gives both actions the same request with a
 * different status.
 */
const decide = (status: 'done' | 'missed') => (each: Expected) =>
  departmentWorkspaceService.updateFollowUp(each.departmentId, each.enrolmentId, each._id, status);
/**
 * Names a follow-up by kind and day; it heads the question and, through spoken, stands within its
 * sentences.
 */
const about = ({ type, dueAt }: EnrolmentFollowUp) => `${FOLLOW_UP_TYPES.label(type)} of ${dueDay(dueAt)}`;
/**
 * Lowers only the first letter, for use in the middle of a sentence: "Visit of …" becomes "visit
 * of …". The rest keeps its capitals, such as those in the name of a month.
 */
const spoken = (each: EnrolmentFollowUp) => about(each).replace(/^\w/, first => first.toLowerCase());
const done = step({
  label: 'Done',
  // The row offers actions only while the status is "due", so a follow-up once decided shows a
  // badge and no way back. The question therefore says so beforehand.
  warn: each => `${each.patient}: the ${spoken(each)} counts as done. This can't be taken back.`,
  send: decide('done'),
  done: ({ patient }) => `${patient}: follow-up done`,
});
/**
 * Differs from "Done" in two ways: it depends on the due time, and it leads on to planning the
 * next day.
 */
const missed = step({
  label: 'Missed',
  // Somebody can't have missed a day that is still to come, so this is offered only once isDue
  // holds for the due time.
  when: ({ dueAt }) => isDue(dueAt),
  warn: each =>
    `${each.patient} did not come: the ${spoken(each)} counts as missed, and nobody is reminded of it any more. Then choose the day on which they are expected instead.`,
  // The order matters: the form for a new day opens only after the status was saved. If the
  // request fails, the error leaves this function first and no form opens for a follow-up that
  // still counts as due.
  send: async each => {
    await decide('missed')(each);
    each.planAgain();
  },
  done: ({ patient }) => `${patient}: follow-up missed`,
});

/** Where a patient came from, when they are expected, and who tried to reach them. */
export function EnrolmentFollowUpTab(props: RecordTabProps) {
  const { departmentId, enrolment, canEdit, onChanged } = props;
  // Held here and not in the form, because two things open it: the button in the heading and the
  // "Missed" action.
  const [scheduling, setScheduling] = useState(false);
  useMinute();
  const followUps = useLoaded({
    choice: [departmentId, enrolment._id],
    // Gets the follow-ups of every status; what is still open is told apart below by "due".
    load: signal => departmentWorkspaceService.listFollowUps(departmentId, enrolment._id, signal),
    changes: ['enrolments'],
  });
  // Nobody is expected, or called, once they have died.
  const mayCall = canEdit && !enrolment.isDeceased;
  // Every status other than active counts as closed, however the enrolment ended.
  const isClosed = enrolment.status !== 'active';
  // Planning needs an active enrolment, while calling needs only a living patient and the right to
  // edit. On a closed enrolment contacts can therefore still be logged, but no follow-up planned
  // or decided.
  const mayPlan = mayCall && !isClosed;
  // The list shows the changed follow-up, and the caller's reload brings the record around up to
  // date; every action of this part refreshes both.
  const reload = [followUps, { reload: onChanged }];
  const patient = patientName(enrolment);
  const planAgain = () => setScheduling(true);
  // Holds when no follow-up is still due, and also for an empty list, since every is true there.
  // Until the list is loaded the result is undefined, so no warning flashes up early. A patient in
  // a bed needs none, and neither does somebody whose new day is just being planned.
  const isUnplanned =
    mayPlan && !scheduling && !enrolment.admission && followUps.data?.every(({ status }) => status !== 'due');
  // Either part may be missing; they are filtered before joining, so that no separator stands
  // alone.
  const referrer = [enrolment.referringOfficerName, enrolment.referringOfficerContact];
  return (
    <>
      <div className="de-box">
        <FactList
          facts={[
            ['Came from', ENROLMENT_SOURCES.label(enrolment.sourceType) || '—'],
            ['Department', enrolment.sourceDepartmentName],
            ['Facility', enrolment.sourceFacilityName],
            ['Referred by', referrer.filter(Boolean).join(' · ')],
            ['Referral', enrolment.referralId && <code>{enrolment.referralId.slice(0, 8)}</code>],
            ['Patient phone', formatPhoneForDisplay(enrolment.phone, { fallback: '—' })],
          ]}
        />
      </div>
      <Part
        title="Follow-ups"
        tools={
          mayPlan &&
          !scheduling && (
            <Button size="xs" variant="subtle" onClick={() => setScheduling(true)}>
              + Schedule follow-up
            </Button>
          )
        }
      >
        {mayCall && isClosed && <ClosedNote />}
        {mayPlan && scheduling && (
          <ScheduleFollowUp
            {...props}
            planned={followUps.data ?? []}
            reload={reload}
            onClose={() => setScheduling(false)}
          />
        )}
        {isUnplanned && (
          <Text size="sm" px="md" py="xs" role="status">
            {patient} is not expected again: nobody would notice if they stayed away.
          </Text>
        )}
        <Loaded
          from={followUps}
          failed="The follow-ups could not be loaded."
          empty={
            <Text size="sm" c="dimmed" px="md" py="sm">
              No follow-ups scheduled.
            </Text>
          }
        >
          {rows => (
            <Rows label="Follow-ups" rows={rows} pageSize={8}>
              {each => {
                // Only an open follow-up can be late. One that is done or missed gets 0, however
                // long ago its day was, and so loses the late mark.
                const late = each.status === 'due' ? daysLate(each.dueAt) : 0;
                return (
                  <Row
                    key={each._id}
                    title={
                      <>
                        {FOLLOW_UP_TYPES.label(each.type)} · {dueDay(each.dueAt)}{' '}
                        {late > 0 && <em className="de-late">{counted(late, 'day')} late</em>}
                      </>
                    }
                    detail={<FollowUpDetail of={each} />}
                  >
                    {mayPlan && each.status === 'due' ? (
                      <StatusActions
                        of={{ ...each, departmentId, enrolmentId: enrolment._id, patient, planAgain }}
                        actions={[done, missed]}
                        about={`${patient} · ${about(each)}`}
                        reload={reload}
                      />
                    ) : (
                      <FOLLOW_UP_STATUSES.Badge of={each.status} />
                    )}
                  </Row>
                );
              }}
            </Rows>
          )}
        </Loaded>
      </Part>
      <Below of={[followUps]}>
        <ContactLog {...props} canEdit={mayCall} />
      </Below>
    </>
  );
}

/**
 * Returns null when there are neither notes nor a form behind it, so that the row gets no empty
 * detail.
 */
function FollowUpDetail({ of: { notes, sourceFormCode, forPreset } }: { of: EnrolmentFollowUp }) {
  // A preset without an entry among the member roles is shown as it is.
  const role = forPreset && (DEPARTMENT_MEMBER_ROLES[forPreset]?.label ?? forPreset);
  // The role appears only together with a form: with the code F1 and the role Nurse the text is
  // "From form F1 · for Nurse", without a role just "From form F1". A preset alone shows nothing.
  const source = sourceFormCode && `From form ${sourceFormCode}${role && ` · for ${role}`}`;
  if (!notes && !source) return null;
  return (
    <>
      {notes}
      {source && <div title="Added by a form's follow-up rule">{source}</div>}
    </>
  );
}

/**
 * The follow-ups already loaded come from the tab, so the warning about a second one rests on the
 * same list that the user sees. While they are still loading the list is empty and no warning
 * appears.
 */
interface ScheduleProps extends RecordTabProps {
  planned: readonly EnrolmentFollowUp[];
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/**
 * Plans one follow-up. Planning the same kind on the same day twice is allowed, but takes a second
 * press of the button.
 */
function ScheduleFollowUp({ departmentId, enrolment, planned, reload, onClose }: ScheduleProps) {
  // Remembers the day and kind for which a second follow-up was accepted, not merely that
  // something was accepted.
  const [confirmed, setConfirmed] = useState('');
  // Only for the hint on opening hours under the day. Saving doesn't wait for it, and the hint
  // stays blank until it is there.
  const month = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.calendar(departmentId, undefined, undefined, signal),
  });
  const draft = useDraft({
    first: { day: '', type: 'visit', notes: '' },
    // Later entries win where two concern the same field, so a past day replaces the message about
    // a missing one. Fields without a fault add no key, and an empty object lets the draft go on.
    check: ({ day, type }) => ({
      ...(!day && { day: 'Choose the day.' }),
      ...(isPast(day) && { day: PAST_DAY }),
      ...(!type && { type: 'Choose its kind.' }),
    }),
    // The field holds a day while the service wants a moment; dueMoment makes one from the other.
    // Notes of nothing but spaces are sent as undefined.
    save: ({ day, type, notes }) =>
      departmentWorkspaceService.createFollowUp(departmentId, enrolment._id, {
        dueAt: dueMoment(day),
        type,
        notes: notes.trim() || undefined,
      }),
    done: `${patientName(enrolment)}: follow-up scheduled`,
    reload,
    onDone: onClose,
  });
  const { day, type } = draft.values;
  // Day and kind in one text, so that a change of either makes it a different question.
  const asked = `${day} ${type}`;
  // True while a second follow-up still needs its confirmation. After a visit on one day was
  // accepted, switching to another day that also has a visit makes the texts differ, and the
  // question is asked again.
  const isTwice = isPlannedTwice(planned, day, type) && confirmed !== asked;
  // The first press on a doubled day only stores the confirmation and sends nothing; the button
  // then reads "Schedule" again and the next press saves. The yellow notice ignores the
  // confirmation and stays until day or kind changes. The default is prevented in both cases, so
  // that the page isn't reloaded by the form.
  const submit: typeof draft.submit = event => {
    event?.preventDefault();
    if (isTwice) setConfirmed(asked);
    else draft.submit(event);
  };
  return (
    <div className="de-box" data-form>
      <InlineForm
        draft={{ ...draft, submit }}
        submit={isTwice ? 'Schedule anyway' : 'Schedule'}
        onClose={onClose}
      >
        <Group gap="xs" align="flex-start" mb="sm" grow>
          <DateInput
            label="Due date"
            withAsterisk
            min={hospitalDay()}
            max=""
            // Keeps its line, so that no button moves away from whoever has just chosen the day.
            description={(type === 'visit' && openingText(month.data?.hours, day)) || '\u00a0'}
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            {...draft.field('day')}
          />
          <Select
            label="Follow-up type"
            withAsterisk
            data={FOLLOW_UP_TYPES.options}
            {...draft.field('type')}
            allowDeselect={false}
          />
          <TextInput label="Notes" placeholder="Notes (optional)" {...draft.field('notes')} />
        </Group>
        {isPlannedTwice(planned, day, type) && (
          <Alert color="yellow" mb="sm" py="xs">
            {twiceText(day, type)}
          </Alert>
        )}
      </InlineForm>
    </div>
  );
}

/**
 * Lists the attempts to reach a patient under a form for the next one. Its canEdit is the tab's
 * mayCall, so the form is missing for somebody who has died even if the user may edit.
 */
function ContactLog({ departmentId, enrolment, canEdit, onChanged }: RecordTabProps) {
  const contacts = useLoaded({
    choice: [departmentId, enrolment._id],
    // Loaded apart from the follow-ups, so that a failure here leaves those usable.
    load: signal => departmentWorkspaceService.listContactLogs(departmentId, enrolment._id, signal),
    changes: ['enrolments'],
  });
  // Used as the form's key. Raising it after a saved attempt mounts a new form with the first
  // values, so the next attempt doesn't start with the last one's channel and notes.
  const [round, setRound] = useState(0);
  return (
    <Part title="Contact log">
      {canEdit && (
        // The follow-ups above may be there, and still wait for the forms above them.
        <InTurn ready={!contacts.loading}>
          {() => (
            <LogContact
              key={round}
              departmentId={departmentId}
              enrolment={enrolment}
              reload={[contacts, { reload: onChanged }]}
              onDone={() => setRound(before => before + 1)}
            />
          )}
        </InTurn>
      )}
      <Loaded
        from={contacts}
        failed="The contacts could not be loaded."
        empty={
          <Text size="sm" c="dimmed" px="md" py="sm">
            No contact attempts recorded.
          </Text>
        }
      >
        {rows => (
          <Rows label="Contact log" rows={rows} pageSize={8}>
            {each => (
              <Row
                key={each._id}
                title={`${CONTACT_CHANNELS.label(each.channel)} · ${CONTACT_OUTCOMES.label(each.outcome)}`}
                detail={[formatDateTime(each.contactedAt), each.contactedByEmail, each.notes]
                  .filter(Boolean)
                  .join(' · ')}
              />
            )}
          </Rows>
        )}
      </Loaded>
    </Part>
  );
}

/**
 * Takes only what names the patient and the enrolment; whether logging is allowed was settled
 * before this is rendered.
 */
interface LogContactProps extends Pick<RecordTabProps, 'departmentId' | 'enrolment'> {
  reload: readonly { reload: () => Promise<void> }[];
  onDone: () => void;
}

/**
 * The form has no closing button of its own: it stays open, and onDone makes the parent replace it
 * with an empty one.
 */
function LogContact({ departmentId, enrolment, reload, onDone }: LogContactProps) {
  // First values, checks and request come from one place for this enrolment; here they only get
  // their fields and what follows a save.
  const { first, check, save } = contactAttempt(departmentId, enrolment._id);
  const draft = useDraft({
    first,
    check,
    save,
    done: `${patientName(enrolment)}: contact logged`,
    reload,
    onDone,
  });
  // The channel comes first: outcome and notes appear only once it is chosen, and until then a
  // hint says what to do.
  const { channel, outcome } = draft.values;
  return (
    <div className="de-box" data-form>
      <InlineForm draft={draft} submit="Log contact">
        <p className="de-phone">
          <IconPhone size={18} aria-hidden="true" />
          <b>{formatPhoneForDisplay(enrolment.phone, { fallback: 'No phone recorded' })}</b>
        </p>
        <ChoiceChips
          label="Channel"
          options={CONTACT_CHANNELS.options}
          value={channel}
          onChange={chosen => draft.change({ channel: chosen })}
        />
        {channel && (
          <Group gap="xs" align="flex-start" my="sm" grow>
            <Select
              label="Outcome"
              placeholder="What happened?"
              data={CONTACT_OUTCOMES.options}
              {...draft.field('outcome')}
            />
            <TextInput label="Notes" placeholder="Optional" {...draft.field('notes')} />
          </Group>
        )}
        {!channel && !outcome && (
          <Text size="xs" c="dimmed" mt={6}>
            Choose how you tried to reach them.
          </Text>
        )}
      </InlineForm>
    </div>
  );
}
