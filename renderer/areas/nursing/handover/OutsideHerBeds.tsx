/*
 * Compares the patients the nurse cares for with the beds of the active shift, and lists those
 * left over in a warning. The button of a row puts that patient into local state, which mounts the
 * note dialog inside the same alert; closing the dialog clears the state again.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { ActiveShift } from '../services/activeShift';
import { type ListedPatient, listedPatientOf } from '../services/listedPatient';
import { patientKey } from '../services/myPatients';
import { useMyPatients } from '../shared/useMyPatients';
import { HandoverNoteOf } from './HandoverNoteOf';

interface OutsideHerBedsProps {
  user: StoredSessionUser;
  shift: ActiveShift;
}

/** In her care, and in beds of others: a shift is handed over by its beds, so each of them needs a note. */
export function OutsideHerBeds({ user, shift }: OutsideHerBedsProps) {
  const mine = useMyPatients(user).data;
  // Keeps the chosen row itself, not its id, so a reload of the list does not change what the
  // dialog was opened with.
  const [open, setOpen] = useState<ListedPatient>();
  const outside = useMemo(() => {
    // Both sides go through patientKey, so bed and list are compared by the same form of the
    // identifier.
    const inBeds = new Set(shift.beds.map(bed => patientKey(bed.patientId)));
    // Before the query has data this is empty, so no warning shows. With a, b and c in her care
    // and a in one of her beds, b and c remain, unless one is deceased.
    return (mine?.careTeamPatients ?? [])
      .map(listedPatientOf)
      .filter(({ _id, isDeceased }) => _id && !isDeceased && !inBeds.has(patientKey(_id)));
  }, [mine, shift.beds]);
  if (outside.length === 0) return null;
  return (
    <Alert
      color="warning"
      role="status"
      mt="md"
      icon={<IconAlertTriangle size={18} />}
      title={`${counted(outside.length, 'patient')} in your care outside your beds: not in this handover`}
    >
      <ul className="ho-notes">
        {outside.map(each => (
          <li key={each._id}>
            {[each.bedNumber, each.name].filter(Boolean).join(' ')}
            <Button size="compact-xs" variant="default" onClick={() => setOpen(each)}>
              Hand over note
            </Button>
          </li>
        ))}
      </ul>
      {open && (
        <HandoverNoteOf
          patient={{ ...open.source, _id: open._id, id: open._id, name: open.name }}
          user={user}
          onClose={() => setOpen(undefined)}
        />
      )}
    </Alert>
  );
}
