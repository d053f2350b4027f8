/*
 * Shows the recurring sessions of each theatre as a weekly table, with a second view for
 * preference cards. The theatres come in from the caller and make the rows; the sessions are
 * loaded here and sorted into cells by theatre and day. Clicking an empty cell's button or a
 * session's menu puts a session into the editing state, which opens one dialog for both creating
 * and changing. Saving and deleting reload the sessions, so the table shows what the server holds
 * and isn't patched by hand.
 */
import { Button, Group, Menu, Select, SimpleGrid, Switch, TextInput, UnstyledButton } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { resolveStaffUserId } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { capital } from '#core/kit/words';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { Meanwhile } from '#ui/dialogs/meanwhileRules';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatrePerson } from '../services/theatreBooking';
import type { TheatreRecord, TheatreSession } from '../services/theatreRecords';
import { PreferenceCards } from './PreferenceCards';
import './sessions.css';

/**
 * Sets the order of the columns and of the day choices. The lower-case words are also what a
 * session's dayOfWeek is compared with, so a different spelling would leave the session out of the
 * table.
 */
const DAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'];

/**
 * A session that isn't stored yet. The missing _id is what tells the dialog to create instead of
 * update.
 */
type SessionForm = Omit<TheatreSession, '_id'>;

/**
 * The cell already knows theatre and day, so both are filled in; the label is left blank and has
 * to be entered before saving.
 */
const newSession = (theatreId: string, dayOfWeek: string): SessionForm => ({
  theatreId,
  dayOfWeek,
  startTime: '',
  endTime: '',
  label: '',
  speciality: '',
  assignedSurgeons: [],
  isActive: true,
});

/** "08:00 – 13:00"; nothing where neither is known. */
const timesText = ({ startTime, endTime }: Pick<TheatreSession, 'startTime' | 'endTime'>): string =>
  startTime || endTime ? [startTime, endTime].map(time => time.slice(0, 5) || '??').join(' – ') : '';

/** The lists of one theatre on one day, the earliest first. */
const sessionsAt = (sessions: readonly TheatreSession[], theatreId: string, day: string): TheatreSession[] =>
  sessions
    .filter(each => each.theatreId === theatreId && each.dayOfWeek === day)
    .sort((a, b) => a.startTime.localeCompare(b.startTime));

interface SessionDialogProps {
  /**
   * Either a stored session or a prefilled new one; the presence of _id decides which.
   */
  session: TheatreSession | SessionForm;
  theatres: readonly TheatreRecord[];
  onDone: () => void;
  onClose: () => void;
}

/**
 * One sentence for both fields, so it reads the same whichever of the two is missing.
 */
const NEEDED = 'Theatre and label are required';

function TheatreSessionDialog({ session, theatres, onDone, onClose }: SessionDialogProps) {
  // Undefined for a new session. Title, message, the call on saving and the check for other
  // people's changes all depend on it.
  const id = '_id' in session ? session._id : undefined;
  const { theatreId, dayOfWeek, startTime, endTime, label, speciality, assignedSurgeons, isActive } = session;
  // Picked field by field so that _id, and whatever else a record may carry, stays out of the form
  // and so out of the body that is sent.
  const first: SessionForm = {
    theatreId,
    dayOfWeek,
    startTime,
    endTime,
    label,
    speciality,
    assignedSurgeons,
    isActive,
  };
  const draft = useDraft({
    first,
    // A label of spaces counts as missing. Both fields are checked at once, so two gaps give two
    // messages; the times may stay empty.
    check: (form): Problems<SessionForm> => ({
      ...(!form.theatreId && { theatreId: NEEDED }),
      ...(!form.label.trim() && { label: NEEDED }),
    }),
    save: form => {
      // An empty list says that there is no surgeon any more.
      const body = { ...form, facilityId: getFacilityId() };
      // The facility travels in the body both times; the id of a stored session goes separately.
      return id
        ? operatingTheatresService.updateSession(id, body)
        : operatingTheatresService.createSession(body);
    },
    ...(id && {
      meanwhile: {
        // Reads the current state of the session, for comparing it with the form. All sessions are
        // fetched and searched by id; undefined means that it no longer exists. The _id is taken
        // off so that the result has the same shape as the form.
        read: async () => {
          const now = (await operatingTheatresService.getSessions()).find(each => each._id === id);
          if (!now) return undefined;
          const { _id, ...theirs } = now;
          return theirs;
        },
        parts: [
          {
            label: 'Surgeons',
            fields: ['assignedSurgeons'],
            // Surgeons are objects, so the list is turned into a line of names that a person can
            // read.
            text: form => form.assignedSurgeons.map(({ name }) => name).join(', '),
          },
        ],
      } satisfies Meanwhile<SessionForm>,
    }),
    done: id ? 'Session updated' : 'Session created',
    failed: 'Failed to save session',
    // The reload is started first, then the dialog closes; onDone isn't awaited, so closing
    // doesn't wait for the new list.
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const surgeons = draft.values.assignedSurgeons;
  // Replaces the whole list, so callers must pass the surgeons that stay along with the new one.
  const setSurgeons = (people: TheatrePerson[]) => draft.change({ assignedSurgeons: people });
  return (
    <FormDialog title={id ? 'Edit Session' : 'Add Session'} draft={draft} submit="Save" onClose={onClose}>
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <Select
          label="Theatre"
          required
          placeholder="Select theatre"
          data={theatres.map(({ _id, name }) => ({ value: _id, label: name }))}
          {...draft.field('theatreId')}
        />
        <Select
          label="Day of Week"
          required
          data={DAYS.map(value => ({ value, label: capital(value) }))}
          allowDeselect={false}
          {...draft.field('dayOfWeek')}
        />
        <TimeInput label="Start Time" {...draft.field('startTime')} />
        <TimeInput label="End Time" {...draft.field('endTime')} />
        <TextInput label="Label" required placeholder="e.g. General Surgery AM" {...draft.field('label')} />
        <TextInput label="Speciality" placeholder="e.g. Orthopaedics" {...draft.field('speciality')} />
      </SimpleGrid>
      <StaffSearch
        label="Assigned Surgeon"
        placeholder="Search surgeon by name..."
        staffRole="Doctor"
        value={null}
        onChange={found => {
          // The search can report that nothing is chosen. Its value is fixed at null because a
          // pick goes into the pills below and the box is free for the next one.
          if (!found) return;
          const person = { id: resolveStaffUserId(found), name: getUserDisplayName(found, 'Unknown') };
          // The id decides whether somebody is already listed, so two surgeons of the same name
          // can both be added, while picking one person twice changes nothing.
          if (!surgeons.some(each => each.id === person.id)) setSurgeons([...surgeons, person]);
        }}
      />
      <Group gap={4} my="sm">
        {surgeons.map(person => (
          <ChosenPill
            key={person.id || person.name}
            name={person.name}
            onRemove={() => setSurgeons(surgeons.filter(each => each !== person))}
          />
        ))}
      </Group>
      <Switch label="Active" mb="md" {...draft.tick('isActive')} />
    </FormDialog>
  );
}

/**
 * The same content in two shells: a menu button for those who may manage sessions, plain text for
 * the others.
 */
function SessionCard({
  session,
  canManage,
  onEdit,
  onDelete,
}: {
  session: TheatreSession;
  canManage: boolean;
  onEdit: () => void;
  onDelete: () => void;
}) {
  const { label, speciality } = session;
  // Entries without a name are dropped, so the joined line has no empty places between commas.
  const surgeons = session.assignedSurgeons.map(({ name }) => name).filter(Boolean);
  const content = (
    <>
      <b>{label}</b>
      {/* Most lists are named after it. */}
      {speciality && !label.toLowerCase().includes(speciality.toLowerCase()) && <span>{speciality}</span>}
      <span>{timesText(session)}</span>
      <span>{surgeons.join(', ')}</span>
      {!session.isActive && <span>Inactive</span>}
    </>
  );
  // Without the right there is no button at all, so nothing looks clickable. For an active session
  // data-off becomes undefined and React leaves the attribute out, which matters to a style that
  // asks whether it is there.
  if (!canManage)
    return (
      <div className="ts-session" data-off={!session.isActive || undefined}>
        {content}
      </div>
    );
  return (
    <Menu>
      <Menu.Target>
        <UnstyledButton className="ts-session" data-off={!session.isActive || undefined}>
          {content}
        </UnstyledButton>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Item onClick={onEdit}>Edit Session</Menu.Item>
        <Menu.Item color="red" onClick={onDelete}>
          Delete Session
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  );
}

interface SessionsProps {
  /**
   * Passed as a loading state and not as a bare list, so the table can show loading and failure of
   * the theatres itself.
   */
  theatres: LoadedState<TheatreRecord[]>;
  canManage: boolean;
}

function WeekSchedule({ theatres, canManage }: SessionsProps) {
  // Undefined while the dialog is closed. A stored session opens it for editing, a result of
  // newSession for adding.
  const [editing, setEditing] = useState<TheatreSession | SessionForm>();
  const prompt = usePrompt();
  // Loads the sessions of all theatres in one request; the cells pick their own from it. A change
  // announced for theatreSessions loads them again.
  const sessions = useLoaded({
    load: signal => operatingTheatresService.getWeekSchedule(getFacilityId(), signal),
    changes: ['theatreSessions'],
  });
  const remove = useAction(({ _id }: TheatreSession) => operatingTheatresService.deleteSession(_id), {
    done: 'Session deleted',
    failed: 'Failed to delete session',
    reload: sessions,
  });
  // The label in the question shows which session was clicked. The deletion isn't awaited, since
  // nothing follows it here; a failure shows in the ActionError above the table.
  const askToDelete = async (session: TheatreSession) => {
    const yes = await prompt.confirm({
      title: `Delete session "${session.label}"?`,
      confirmLabel: 'Delete',
      danger: true,
    });
    if (yes) void remove.run(session);
  };
  return (
    <PageCard flush>
      <ActionError of={remove} />
      <Loaded
        from={theatres}
        failed="Failed to load operating theatres."
        empty={
          <EmptyState
            type="calendar"
            size="small"
            title="No Theatres"
            description="Add operating theatres before creating session templates."
          />
        }
      >
        {rows => (
          <Loaded from={sessions} failed="Failed to load session templates">
            {week => (
              <table className="ts-week">
                <thead>
                  <tr>
                    <th>Theatre</th>
                    {DAYS.map(day => (
                      <th key={day}>{capital(day).slice(0, 3)}</th>
                    ))}
                  </tr>
                </thead>
                <tbody>
                  {rows.map(theatre => (
                    <tr key={theatre._id}>
                      <th scope="row">{theatre.name}</th>
                      {DAYS.map(day => {
                        // Compares the start times as text, which suits "08:00" before "13:00"; a
                        // session without a start time comes first. The length then decides
                        // between cards and "No session" with its add button, so a further session
                        // gets into a filled cell by changing the day or theatre of another.
                        const own = sessionsAt(week, theatre._id, day);
                        return (
                          <td key={day}>
                            {own.map(session => (
                              <SessionCard
                                key={session._id}
                                session={session}
                                canManage={canManage}
                                onEdit={() => setEditing(session)}
                                onDelete={() => void askToDelete(session)}
                              />
                            ))}
                            {own.length === 0 && <span>No session</span>}
                            {own.length === 0 && canManage && (
                              <Button
                                size="compact-xs"
                                variant="subtle"
                                title="Add session"
                                aria-label={`Add session in ${theatre.name} on ${capital(day)}`}
                                onClick={() => setEditing(newSession(theatre._id, day))}
                              >
                                <IconPlus size={14} />
                              </Button>
                            )}
                          </td>
                        );
                      })}
                    </tr>
                  ))}
                </tbody>
              </table>
            )}
          </Loaded>
        )}
      </Loaded>
      {editing && (
        <TheatreSessionDialog
          session={editing}
          theatres={theatres.data ?? []}
          onDone={() => void sessions.reload()}
          onClose={() => setEditing(undefined)}
        />
      )}
    </PageCard>
  );
}

/**
 * The const assertion keeps the values as literal types, from which the state below gets its two
 * allowed values.
 */
const PARTS = [
  { value: 'week', label: 'Week Schedule' },
  { value: 'cards', label: 'Preference Cards' },
] as const;

/** What comes back each week, and how surgeons like things set up. */
export function TheatreSessionsTab(props: SessionsProps) {
  // Just the chosen part is mounted. Going to the cards and back therefore starts the week
  // schedule anew, with its own load.
  const [part, setPart] = useState<(typeof PARTS)[number]['value']>('week');
  return (
    <div className="ts-tab">
      <ViewTabs label="Sessions" options={PARTS} value={part} onChange={setPart} />
      {part === 'week' ? <WeekSchedule {...props} /> : <PreferenceCards canManage={props.canManage} />}
    </div>
  );
}
