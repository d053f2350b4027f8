/*
 * Shows whether a person is at work now and, for roles that have beds, the ward and beds they
 * cover. `AtWorkSection` finds the person's row in the presence it is given and loads nothing
 * itself. `Cover` loads the assignment, and opens the form or the dialog that changes it. Both get
 * the means to reload that assignment, so the section can show the new state.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { shiftLabel } from '#areas/tasks/vocabulary';
import { formatDay, formatTime, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { FactList } from '#ui/page/FactList';
import { isAtWork, type Presence, presenceOf } from '../services/onShift';
import { useBedStaffingAbilities } from '../services/rosterAbilities';
import type { StaffMember } from '../services/staffMember';
import { loadCover, loadWardCover, type WardCover } from '../services/workAtHand';
import { PatientLoad, PresenceTag } from '../shared/OnShiftCard';
import { hasBeds } from '../vocabulary';
import { EndShiftDialog } from './EndShiftDialog';

/**
 * The form is imported through `lazyDialog`, apart from this module's own imports.
 */
const ShiftAssignmentForm = lazyDialog(() =>
  import('#areas/nursing/shared/ShiftAssignmentForm').then(m => m.ShiftAssignmentForm),
);

interface AtWorkSectionProps {
  person: StaffMember;
  /** Who is at work; undefined while nobody knows. */
  presence: Presence | undefined;
}

/**
 * Three cases are kept apart: nothing known, absent by usual hours, and absent from a real roster.
 * Only the last may say "Not rostered".
 */
const absentText = (presence: Presence | undefined) => {
  if (!presence) return 'Roster not known';
  return presence.isByHours ? 'Off by usual hours' : 'Not rostered';
};

/** Whether somebody is at work, and where; of a nurse also her beds, which can be changed here. */
export function AtWorkSection({ person, presence }: AtWorkSectionProps) {
  // Undefined both when presence is unknown and when the person isn't in it; `absentText` tells
  // the two apart.
  const row = presenceOf(presence, person);
  const isByHours = presence?.isByHours;
  // Empty times are dropped before formatting, so a row with only a start shows that time without
  // a dash. Without a row there are no hours, and the line falls back to the person's own
  // department, or to a dash if that is empty too.
  const hours = row && [row.startTime, row.endTime].filter(Boolean).map(time => formatTime(time));
  return (
    <section>
      <h3>
        At work now{' '}
        {row ? <PresenceTag status={row.status} isByHours={isByHours} /> : <Tag>{absentText(presence)}</Tag>}
      </h3>
      {row?.status === 'on_leave' ? (
        row.until && <p>{`Until ${formatDay(row.until)}`}</p>
      ) : (
        <p>{[row?.department || person.department, hours?.join(' – ')].filter(Boolean).join(' · ') || '—'}</p>
      )}
      {row && isAtWork(row) && !isByHours && row.patientCapacity !== undefined && <PatientLoad row={row} />}
      {hasBeds(person.role) && (
        <Cover person={person} isRostered={row !== undefined && row.status !== 'on_leave'} />
      )}
    </section>
  );
}

interface CoverProps {
  person: StaffMember;
  /** Today: then she most likely has a ward and beds. */
  isRostered: boolean;
}

/**
 * Whoever can neither assign nor end shifts still sees the ward and beds, but no buttons.
 */
function Cover({ person, isRostered }: CoverProps) {
  // Undefined shows nothing, an empty object opens the form for a new shift, `assign` opens it
  // with an existing one, and 'end' opens the closing dialog. One value holds them all, so form
  // and dialog can't be open together.
  const [open, setOpen] = useState<{ assign?: WardCover } | 'end'>();
  const { canAssign, canEnd } = useBedStaffingAbilities();
  // Tied to the person's `_id`, and loaded again when ward assignments change.
  const cover = useLoaded({
    choice: [person._id],
    load: signal => loadCover(person, signal),
    changes: ['nurse-ward-assignments'],
  });
  const close = () => setOpen(undefined);
  // The details the form needs are fetched on the click, since `cover` comes from a different
  // load. Until they arrive the button shows as busy.
  const edit = useAction(() => loadWardCover(person), {
    done: false,
    failed: 'Her assignment could not be loaded.',
    // Only here does the form open for editing; if the load fails it stays closed and the error
    // appears under the buttons.
    onDone: assign => setOpen({ assign }),
  });
  return (
    <Loaded
      from={cover}
      failed="Her beds could not be loaded."
      skeleton={
        <div className="spn-cover-room" data-rostered={isRostered || undefined}>
          <SkeletonRows rows={isRostered ? 8 : 2} />
        </div>
      }
    >
      {now => (
        <>
          <h4>Nurse Assignment</h4>
          {now.hasActiveShift ? (
            <div className="spn-cover">
              <FactList
                facts={[
                  ['Assigned Ward', now.wardName || '—'],
                  ['Shift Type', now.shiftType ? shiftLabel(now.shiftType) : '—'],
                  ['Assigned Time', now.shiftDate === today() ? 'Today' : formatDay(now.shiftDate)],
                ]}
              />
              <div>
                <h4>{`Assigned Beds (${now.beds.length})`}</h4>
                <p className="spn-tags">
                  {now.beds.map(bed => (
                    <Tag key={bed.bedId}>{bed.bedNumber}</Tag>
                  ))}
                  {now.beds.length === 0 && 'No beds assigned yet'}
                </p>
              </div>
            </div>
          ) : (
            <p>This nurse is not currently assigned to a ward or shift.</p>
          )}
          <div className="spn-steps">
            {canAssign && (
              <Button
                size="xs"
                variant="default"
                loading={edit.busy}
                onClick={() => (now.hasActiveShift ? void edit.run() : setOpen({}))}
              >
                {now.hasActiveShift ? 'Edit Assignment' : 'Assign Shift'}
              </Button>
            )}
            {canEnd && now.hasActiveShift && (
              <Button size="xs" variant="subtle" color="red" onClick={() => setOpen('end')}>
                End Shift…
              </Button>
            )}
          </div>
          <ActionError of={edit} />
          {open && open !== 'end' && (
            <ShiftAssignmentForm
              staff={person}
              cover={open.assign}
              onClose={close}
              onSave={() => void cover.reload()}
            />
          )}
          {open === 'end' && <EndShiftDialog person={person} cover={now} reload={cover} onClose={close} />}
        </>
      )}
    </Loaded>
  );
}
