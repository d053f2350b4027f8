/*
 * Shows who takes part in an operation and lets those who may manage it change the team. The card
 * switches between a list read straight from the booking and a form that works on a snapshot taken
 * when it opened. On saving, the form is compared with that snapshot, so only what was changed
 * here is sent and a colleague's changes elsewhere are left alone. The nursing roster below is a
 * component of its own and gets just the booking's id.
 */
import { Button, Group, SimpleGrid } from '@mantine/core';
import { useState } from 'react';
import { resolveStaffUserId } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { joinLists } from '../services/joinLists';
import { operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking, TheatrePerson } from '../services/theatreBooking';
import { TheatreNursingTeam } from './TheatreNursingTeam';

interface CaseTeamProps {
  booking: TheatreBooking;
  canManage: boolean;
  onChanged: () => void;
}

/**
 * Nobody at all is shown as '--', like an empty surgeon or anaesthetist in the same list.
 */
const names = (people: readonly TheatrePerson[]) => people.map(({ name }) => name).join(', ') || '--';

/** People are named by their account, under which their own lists look for them. */
const personOf = (found: FoundStaff): TheatrePerson => ({
  id: resolveStaffUserId(found),
  name: getUserDisplayName(found, 'Unknown'),
});

/**
 * Somebody known only by name still fills the search box. Only a person with neither id nor name
 * counts as nobody.
 */
const asFound = ({ id, name }: TheatrePerson): FoundStaff | null => (id || name ? { id, name } : null);

/**
 * For the two single roles null means that nobody is chosen; the lists are empty instead.
 */
interface TeamForm {
  surgeon: TheatrePerson | null;
  anaesthetist: TheatrePerson | null;
  assistingSurgeons: TheatrePerson[];
  nursingStaff: TheatrePerson[];
}

const formOf = (booking: TheatreBooking): TeamForm => {
  // The booking stores id and name as separate strings, both empty when nobody is set. They become
  // one person or null here, so the rest of the form has a single test for "nobody".
  const known = (id: string, name: string) => (id || name ? { id, name } : null);
  return {
    surgeon: known(booking.surgeonId, booking.surgeonNameSnapshot),
    anaesthetist: known(booking.anesthetistId, booking.anesthetistNameSnapshot),
    assistingSurgeons: booking.assistingSurgeons,
    nursingStaff: booking.nursingStaff,
  };
};

interface PeopleProps {
  label: string;
  staffRole: string;
  value: TheatrePerson[];
  /**
   * Receives the whole new list, not the one person added or removed.
   */
  onChange: (people: TheatrePerson[]) => void;
}

/**
 * The search box is only for adding: its value stays null, and whoever is found joins the pills
 * below. Removing compares the objects themselves and not their ids, so entries without an id can
 * still be taken out one by one.
 */
function People({ label, staffRole, value, onChange }: PeopleProps) {
  return (
    <div>
      <StaffSearch
        label={label}
        staffRole={staffRole}
        value={null}
        onChange={found => {
          // The search can also report null, which adds nobody.
          if (!found) return;
          const person = personOf(found);
          // Somebody already in the list is not added twice. The id decides, so two people with
          // the same name can both be on the team.
          if (!value.some(({ id }) => id === person.id)) onChange([...value, person]);
        }}
      />
      <Group gap={4} mt={6}>
        {value.map(person => (
          <ChosenPill
            key={person.id || person.name}
            name={person.name || 'Unknown'}
            onRemove={() => onChange(value.filter(each => each !== person))}
          />
        ))}
      </Group>
    </div>
  );
}

/**
 * Exists only while the form is open, so every opening starts from the booking as it is at that
 * moment.
 */
function TeamEditor({
  booking,
  onClose,
  onChanged,
}: {
  booking: TheatreBooking;
  onClose: () => void;
  onChanged: () => void;
}) {
  // As it was opened: the booking itself goes on changing below the form.
  const [first] = useState(() => formOf(booking));
  const draft = useDraft({
    first,
    save: async ({ surgeon, anaesthetist, ...form }) => {
      // Not awaited here: the request starts once, and both lists read their current state from
      // the same promise.
      const fresh = operatingTheatresService.getBookingById(booking._id);
      // Gives joinLists three views of a list: as the form opened, as it was edited, and as it is
      // stored now, so that changes from both sides can be brought together.
      const join = (name: 'assistingSurgeons' | 'nursingStaff') =>
        joinLists(name, { before: first[name], after: form[name] }, async () => (await fresh)[name]);
      // Compares ids only. From id 'a' to nobody is 'a' against undefined, a change; nobody before
      // and after is undefined twice, no change.
      const isOther = (now: TheatrePerson | null, before: TheatrePerson | null) => now?.id !== before?.id;
      // A role that is left out was not touched, while null says that somebody was removed. The
      // two must not be mixed up, or saving an unrelated change would overwrite the surgeon.
      const body = {
        // Whom nobody has changed here a colleague may have changed since.
        ...(isOther(surgeon, first.surgeon) && {
          surgeonId: surgeon?.id ?? null,
          surgeonNameSnapshot: surgeon?.name ?? null,
        }),
        ...(isOther(anaesthetist, first.anaesthetist) && {
          anesthetistId: anaesthetist?.id ?? null,
          anesthetistNameSnapshot: anaesthetist?.name ?? null,
        }),
        ...(await join('assistingSurgeons')),
        ...(await join('nursingStaff')),
      };
      // The lists as first opened go along as a separate argument, beside the joined ones in the
      // body.
      const { assistingSurgeons, nursingStaff } = first;
      return operatingTheatresService.updateBookingStaff(booking._id, body, {
        assistingSurgeons,
        nursingStaff,
      });
    },
    done: 'Surgical team updated.',
    failed: 'Failed to update surgical team.',
    // Closing brings back the list of facts, which reads the booking prop, so the parent is told
    // of the change as well.
    onDone: () => {
      onChanged();
      onClose();
    },
  });
  const { surgeon, anaesthetist, assistingSurgeons, nursingStaff } = draft.values;
  return (
    <InlineForm draft={draft} submit="Save team" onClose={onClose}>
      <SimpleGrid cols={2} spacing="md" mb="md">
        <StaffSearch
          label="Lead surgeon"
          staffRole="Doctor"
          value={surgeon && asFound(surgeon)}
          onChange={found => draft.change({ surgeon: found && personOf(found) })}
        />
        {/* Many anaesthetics are given by officers and nurses who have learned it. */}
        <StaffSearch
          label="Anaesthetist"
          value={anaesthetist && asFound(anaesthetist)}
          onChange={found => draft.change({ anaesthetist: found && personOf(found) })}
        />
        <People
          label="Assisting surgeons"
          staffRole="Doctor"
          value={assistingSurgeons}
          onChange={people => draft.change({ assistingSurgeons: people })}
        />
        <People
          label="Nursing staff"
          staffRole="Nurse"
          value={nursingStaff}
          onChange={people => draft.change({ nursingStaff: people })}
        />
      </SimpleGrid>
    </InlineForm>
  );
}

/** Who operates, and who nurses: the one stands in the booking, the other in the roster. */
export function CaseTeam({ booking, canManage, onChanged }: CaseTeamProps) {
  // The button is hidden while the form is open, and the form leaves through its own onClose.
  const [editing, setEditing] = useState(false);
  return (
    <div className="tbd-team">
      <PageCard
        title="Surgical Team"
        tools={
          canManage &&
          !editing && (
            <Button size="xs" variant="default" onClick={() => setEditing(true)}>
              Edit team
            </Button>
          )
        }
      >
        {editing ? (
          <TeamEditor booking={booking} onClose={() => setEditing(false)} onChanged={onChanged} />
        ) : (
          <FactList
            facts={[
              ['Lead surgeon', booking.surgeonNameSnapshot || '--'],
              ['Anaesthetist', booking.anesthetistNameSnapshot || '--'],
              ['Assisting surgeons', names(booking.assistingSurgeons)],
              ['Nursing staff', names(booking.nursingStaff)],
            ]}
          />
        )}
      </PageCard>
      <TheatreNursingTeam bookingId={booking._id} canManage={canManage} />
    </div>
  );
}
