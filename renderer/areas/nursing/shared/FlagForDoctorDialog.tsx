/*
 * Lets a nurse pick doctors and send them a message about one patient. The doctors who treat the
 * patient come from useDoctorsNow and start out ticked; the rest of the directory is offered below
 * them, by search or, when isAlone holds, by who is on duty or on call. The choice is not stored
 * but worked out on each render from the team, the doctors added and the ids removed. Sending goes
 * through flagForDoctors, whose results become a summary that either closes the dialog or stays in
 * it as a problem.
 */
import { Alert, Button, Checkbox, Group, Text, Textarea, TextInput } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { callNote } from '#areas/staff/services/onCallDay';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { useAllThere } from '#ui/data/useAllThere';
import { Dialog } from '#ui/dialogs/Dialog';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { useIsAvailable } from '#ui/shell/usePresence';
import type { AvailabilityBadge } from '../services/staffAvailability';
import { type FlagContact, searchDoctors } from './doctorContacts';
import {
  type FlagResult,
  type FlagSendSummary,
  type FlagSubject,
  flagForDoctors,
  summarizeFlag,
} from './flagForDoctor';
import { isOffDuty, isOnDuty, useDoctorDirectory, useDoctorsNow } from './useDoctorsNow';
import './flag-for-doctor.css';

export interface FlagForDoctorDialogProps extends FlagSubject {
  onClose: () => void;
  /**
   * Runs before onClose, and also for a summary of level 'error', after which the dialog stays
   * open and may send again. A 'partial' summary closes the dialog, so the advice to phone absent
   * doctors reaches the nurse only through what the caller does with it here.
   */
  onSent?: (summary: FlagSendSummary, results: FlagResult[]) => void;
}

/**
 * Limits only the rows under "Anyone else": with 11 found, 8 are drawn and the text says that 3
 * more match. Team rows and pills are not cut.
 */
const SHOWN = 8;

/** A nurse is worried about a patient: whoever treats them gets a message and an urgent alert. */
export const FlagForDoctorDialog = (props: FlagForDoctorDialogProps) => (
  <FlagDialog key={props.patientId} {...props} />
);

/** A flag that somebody reads tomorrow must not pass for help. */
function withAbsent(summary: FlagSendSummary, absent: readonly string[], chosen: number): FlagSendSummary {
  // An error stays as it is, because nothing about duty matters when the flag did not go out.
  // Otherwise one absent doctor is enough to turn the level into 'partial'.
  if (summary.level === 'error' || absent.length === 0) return summary;
  // With a single doctor chosen the absent one must be that doctor, so no name is needed. With two
  // chosen and only B absent it reads "Not on duty now: B. Phone."
  const who = chosen === 1 ? 'Not on duty now: phone.' : `Not on duty now: ${absent.join(', ')}. Phone.`;
  return { level: 'partial', message: `${summary.message} ${who}` };
}

/**
 * The row holds no state. Its duty is handed in apart from the doctor, so that the parent can swap
 * the label for "On call" and keep the tone.
 */
interface DoctorRowProps {
  doctor: FlagContact;
  duty: AvailabilityBadge;
  isChosen: boolean;
  onToggle: (doctor: FlagContact) => void;
}

/**
 * The tag is green only for the tone 'on', so an "On call" doctor who is not on duty still gets
 * the warning colour. On the care team, a role other than 'primary' reads as "Consulting".
 */
const DoctorRow = ({ doctor, duty, isChosen, onToggle }: DoctorRowProps) => (
  <Checkbox
    className="ffd-doctor"
    checked={isChosen}
    onChange={() => onToggle(doctor)}
    label={
      <span className="ffd-who">
        <PersonAvatar name={doctor.name} size={32} />
        <span>
          <strong>{doctor.name}</strong>
          <small>{[doctor.specialization, doctor.department].filter(Boolean).join(' · ')}</small>
        </span>
        {duty.label && <Tag color={duty.tone === 'on' ? 'good' : 'warning'}>{duty.label}</Tag>}
        {doctor.onCareTeam && (
          <Tag color={doctor.role === 'primary' ? 'info' : 'neutral'}>
            {doctor.role === 'primary' ? 'Primary' : 'Consulting'}
          </Tag>
        )}
      </span>
    }
  />
);

/**
 * It is mounted under the patient's id as key, so another patient starts with fresh state: no
 * ticks, search or message are carried over to the wrong person.
 */
function FlagDialog({ onClose, onSent, ...subject }: FlagForDoctorDialogProps) {
  const { patientId, patientName, patientMrn } = subject;
  // Serves twice: as the starting message and as the measure for unsaved changes. Changed ticks
  // alone do not count as unsaved.
  const first = `Patient ${patientName || 'Patient'} needs review — please advise.`;
  const [message, setMessage] = useState(first);
  const [search, setSearch] = useState('');
  const isOnline = useIsAvailable();
  // All who treat the patient are chosen until somebody unticks them, also when they become known late.
  const [added, setAdded] = useState<readonly FlagContact[]>([]);
  // Ids are enough here, as the contact itself is still in the team. The added list keeps whole
  // contacts, so a pill has its name when the search no longer finds that doctor.
  const [removed, setRemoved] = useState<readonly string[]>([]);
  const { treating, team, duty, isAlone, onCall, ...now } = useDoctorsNow(patientId);
  const dutyOf = ({ id }: FlagContact) => now.dutyOf(id);
  // A row is lower or higher with whether its doctor is at work.
  const isTold = useAllThere(treating, duty) && !treating.loading;
  const directory = useDoctorDirectory();
  const isOfTeam = ({ id }: FlagContact) => team.some(each => each.id === id);
  // With team A and B, B removed and C added, this gives A and C. Should C turn up in the team
  // later, the second filter drops the added copy and the first supplies C, so nobody is messaged
  // twice.
  const chosen = [
    ...team.filter(({ id }) => !removed.includes(id)),
    ...added.filter(doctor => !isOfTeam(doctor)),
  ];
  const isChosen = ({ id }: FlagContact) => chosen.some(each => each.id === id);
  // The doctor is taken out of both lists first and then put into one, so an id is not in both.
  // Unticking somebody from outside the team also records the removal, which keeps them unticked
  // if they later prove to treat the patient.
  const toggle = (doctor: FlagContact) => {
    const otherAdded = added.filter(({ id }) => id !== doctor.id);
    const otherRemoved = removed.filter(id => id !== doctor.id);
    setAdded(isChosen(doctor) ? otherAdded : [...otherAdded, doctor]);
    setRemoved(isChosen(doctor) ? [...otherRemoved, doctor.id] : otherRemoved);
  };
  // Empty until the directory is there, and with it the on-call offers below, which are picked
  // from this list.
  const others = (directory.data ?? []).filter(doctor => !isOfTeam(doctor));
  const isHere = (doctor: FlagContact) => isOnDuty(dutyOf(doctor));
  // Keeps the order of the on-call list and drops entries that match none of the others, such as
  // team members. The results are the same objects as in others; the Set that removes doubles and
  // the "On call" label both compare by identity, so copies would break them.
  const inLine = onCall.data?.flatMap(({ userId }) => others.filter(({ id }) => id === userId)) ?? [];
  // At night those who treat the patient are at home: whoever is in the house or on call is offered before anybody types.
  const matching =
    search.trim() === '' && isAlone
      ? [...new Set([...others.filter(isHere), ...inLine])]
      : searchDoctors(others, search);
  const isNear = ({ department }: FlagContact) => team.some(each => each.department === department);
  // Being on duty outweighs a shared department: 3 for both, 2 for duty alone, 1 for the
  // department alone, 0 for neither.
  const weight = (doctor: FlagContact) => Number(isHere(doctor)) * 2 + Number(isNear(doctor));
  // The sort is stable, so doctors of equal weight stay in the order of the search or, without
  // one, with those on duty before the on-call list.
  const found = matching.toSorted((a, b) => weight(b) - weight(a));

  const send = useAction(() => flagForDoctors(chosen, subject, message.trim()), {
    done: false,
    // Failure comes in two ways: as a summary of level 'error', kept in problem, or as send.error.
    // setProblem is declared further down, which works because this callback runs only after the
    // render has finished.
    onDone: results => {
      const absent = chosen.filter(doctor => isOffDuty(dutyOf(doctor))).map(({ name }) => name);
      const summary = withAbsent(summarizeFlag(results), absent, chosen.length);
      onSent?.(summary, results);
      if (summary.level === 'error') setProblem(summary.message);
      else onClose();
    },
  });
  const [problem, setProblem] = useState('');
  // Being offline is not part of this: it raises the alert in the dialog but leaves the button
  // usable.
  const isReady = chosen.length > 0 && message.trim() !== '' && !send.busy;
  const submit = () => {
    // Checked here as well as on the button, so a submit that comes by another way while one is
    // running sends nothing twice.
    if (!isReady) return;
    // The dialog shows problem before send.error, so an old one left standing would hide the error
    // of the new attempt.
    setProblem('');
    void send.run();
  };
  const label = chosen.length === 0 ? 'Send' : `Send to ${counted(chosen.length, 'doctor')}`;
  const whom = [patientName, patientMrn].filter(Boolean).join(' · ') || 'This patient';

  // The pills list the whole choice, team included, so a doctor whom the search has hidden can
  // still be taken off.
  return (
    <Dialog
      title="Flag for Doctor"
      sub={`${whom} — sends a message and an urgent alert.`}
      onClose={onClose}
      onSubmit={submit}
      busy={send.busy}
      unsaved={message !== first}
      foot={leave => (
        <>
          {chosen.length > 1 && (
            <Text size="xs" c="dimmed" mr="auto">
              Each doctor gets their own message, not a group thread.
            </Text>
          )}
          <Button variant="default" onClick={leave} disabled={send.busy}>
            Cancel
          </Button>
          {/* As wide as with the number, so that "Cancel" stays where it is. */}
          <Button type="submit" miw={142} disabled={!isReady}>
            {send.busy ? 'Sending…' : label}
          </Button>
        </>
      )}
    >
      <ActionError of={{ error: problem || send.error, clearError: () => setProblem('') }} />
      {!isOnline && (
        <Alert role="alert" color="warning" p="xs" title="There is no connection">
          A flag reaches nobody now. Call the doctor, or send somebody.
        </Alert>
      )}
      <h3 className="ffd-section">Treating this patient</h3>
      {!isTold && <Text size="sm">Looking up who is treating them…</Text>}
      {isTold && team.length > 0 && (
        <>
          <Text size="sm" c="dimmed">
            Already selected. Untick anyone who does not need this.
          </Text>
          {team.map(doctor => (
            <DoctorRow
              key={doctor.id}
              doctor={doctor}
              duty={dutyOf(doctor)}
              isChosen={isChosen(doctor)}
              onToggle={toggle}
            />
          ))}
        </>
      )}
      {isTold && team.length === 0 && (
        <Text size="sm">
          {treating.error
            ? 'Could not read who is treating this patient. Search for the doctor below — nothing is blocked.'
            : 'No doctor is assigned to this patient yet. Search for the one who should see this.'}
        </Text>
      )}
      {isAlone && Boolean(onCall.error) && (
        <Text size="sm" c="red.8" mt="xs">
          The on-call list could not be loaded.
        </Text>
      )}
      {isAlone && onCall.data && onCall.data.length > 0 && (
        <Alert color="warning" p="xs" mt="xs" title="On call">
          <ul>
            {onCall.data.map(entry => (
              <li key={entry._id}>
                <strong>{entry.name}</strong>
                {[entry.role, entry.phone, callNote(entry)].filter(Boolean).map(text => ` · ${text}`)}
              </li>
            ))}
          </ul>
        </Alert>
      )}
      {/* A doctor who moved from under the pointer would leave the alarm to another one. */}
      <Below mixed of={[treating, duty, onCall, directory]}>
        <h3 className="ffd-section">Anyone else</h3>
        <TextInput
          aria-label="Anyone else"
          placeholder="Search by name, specialty or department…"
          leftSection={<IconSearch size={16} />}
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        {found.slice(0, SHOWN).map(doctor => (
          <DoctorRow
            key={doctor.id}
            doctor={doctor}
            duty={inLine.includes(doctor) ? { ...dutyOf(doctor), label: 'On call' } : dutyOf(doctor)}
            isChosen={isChosen(doctor)}
            onToggle={toggle}
          />
        ))}
        {search.trim() !== '' && found.length === 0 && (
          <Text size="sm" mt={6}>
            {directory.data
              ? `No doctor here matches “${search.trim()}”.`
              : directory.loading
                ? 'The list of doctors is loading…'
                : 'The list of doctors could not be loaded.'}
          </Text>
        )}
        {found.length > SHOWN && (
          <Text size="sm" c="dimmed" mt={6}>
            {found.length - SHOWN} more match. Type a little more to narrow it down.
          </Text>
        )}
        {chosen.length > 0 && (
          <Group gap={6} mt="sm">
            {chosen.map(doctor => (
              <ChosenPill key={doctor.id} name={doctor.name} onRemove={() => toggle(doctor)} />
            ))}
          </Group>
        )}
        <Textarea
          mt="md"
          label="Message"
          placeholder="What do you want the doctor to know?"
          rows={4}
          value={message}
          onChange={event => setMessage(event.target.value)}
        />
      </Below>
    </Dialog>
  );
}
