/*
 * Lets somebody choose a person and beds for one shift and hands the choice to `saveBedCover`. The
 * person comes from `lockedStaff`, from the search or from `initialStaffId`, and that id drives
 * two lookups: the nurse's standing wards and the advice on availability. Which beds are fixed,
 * ticked or listed is worked out anew at each render from the props and the picked ids. The same
 * dialog creates a cover or, with `existingAssignmentId`, changes one.
 */
import { Box, Button, Checkbox, Radio, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { rosterService } from '#areas/staff/services/rosterService';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { ALL_STAFF_ROLES } from '#areas/staff/vocabulary';
import { SHIFT_OPTIONS } from '#areas/tasks/vocabulary';
import { asText, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { useJustChanged } from '#ui/data/useJustChanged';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import { type FoundStaff, StaffSearch, searchStaff } from '#ui/inputs/StaffSearch';
import { nurseScopeService } from '../services/nurseScopeService';
import type { CoverageAssignment } from '../services/nurseWardAssignmentService';
import type { ShiftType } from '../services/shifts';
import { staffName } from '../services/staffCover';
import { saveBedCover } from './saveBedCover';
import './bed-cover.css';

/** A bed that can be covered, with who covers it. */
export interface WardBedOption {
  bedId: string;
  bedNumber: string;
  roomNumber?: string;
  /**
   * May include the cover being changed, which is filtered out by its id.
   */
  assignments: readonly CoverageAssignment[];
}

export interface AssignBedsModalProps {
  onClose: () => void;
  onSaved: () => void;
  wardId: string;
  wardName?: string;
  shiftDate: string;
  shiftType: ShiftType;
  /** Ticked at first. */
  bedIds?: readonly string[];
  /** The beds of the ward; without them one bed only is covered. */
  bedOptions?: readonly WardBedOption[];
  /**
   * Lets the search find a bed by who lies in it.
   */
  patientNameForBed?: (bedId: string) => string | undefined;
  bedLabel?: string;
  initialStaffId?: string;
  /** The cover that is changed. */
  existingAssignmentId?: string;
  /**
   * What the cover holds before the change. `bedIds` is taken when this is left out.
   */
  currentBedIds?: readonly string[];
  /**
   * Never offered by the staff search, whichever beds are ticked.
   */
  excludeStaffIds?: readonly string[];
  /**
   * Fixes the person, so neither the role nor the search is shown.
   */
  lockedStaff?: { id: string; name: string; role: string; userId?: string };
  /** Without beds somebody stays on the ward, and their cover does not end. */
  keepOnWardWhenEmpty?: boolean;
}

const NONE: readonly string[] = [];
/** Beds are given to nurses alone. */
const NURSES = ALL_STAFF_ROLES.filter(role => role.includes('Nurse'));

/**
 * Empty when the assignment names nobody, so callers must not take two empty ids for a match.
 */
const staffIdOf = ({ staff }: CoverageAssignment) => asText(staff?.id);

/** Puts somebody on beds of a ward for one shift, or changes what they cover. */
export function AssignBedsModal(props: AssignBedsModalProps) {
  const { onClose, onSaved, wardId, wardName, shiftDate, shiftType, bedOptions, lockedStaff } = props;
  const { existingAssignmentId, excludeStaffIds = NONE, bedIds = NONE, keepOnWardWhenEmpty = false } = props;
  const [role, setRole] = useState(lockedStaff?.role ?? 'Nurse');
  const [person, setPerson] = useState<FoundStaff | null>(null);
  // `bedIds` counts at the first render only. Another value later does not change the ticks.
  const [picked, setPicked] = useState<readonly string[]>(bedIds);
  const [search, setSearch] = useState('');
  const [isOnWardToo, setOnWardToo] = useState(false);

  // A locked person goes first, then the one picked here, then the one the dialog was opened with.
  // Clearing the search therefore falls back to `initialStaffId`.
  const staffId = lockedStaff?.id ?? (idOf(person) || (props.initialStaffId ?? ''));
  // Her standing wards are kept by account.
  const userId = lockedStaff?.userId || (person && staffMemberOf({ ...person }).userId) || staffId;
  // Goes by the chosen role, not by the record of the person.
  const isNurse = role.toLowerCase().includes('nurse');
  // Unknown where they cannot be read: she is then offered no standing change.
  const scopeWards = useLoaded({
    choice: [userId],
    when: isNurse && userId !== '' && !existingAssignmentId,
    // Asked for on a new cover only. A change of an existing one offers no standing place on the
    // ward.
    load: signal => nurseScopeService.getWards(userId, undefined, signal),
  });

  // It advises only: where it cannot be made, whoever assigns decides without it.
  const availability = useLoaded({
    choice: [staffId, shiftDate, shiftType],
    when: staffId !== '',
    // Asked again for another person or shift. The answer is a list of notes, shown above the
    // beds, and it does not block saving.
    load: signal => rosterService.checkStaffAvailability({ staffId, date: shiftDate, shiftType }, signal),
  });

  // Leaves out the cover being changed, so its own beds can still be unticked. Another cover of
  // the same person stays in.
  const coveredByOthers = (bed: WardBedOption) =>
    bed.assignments.filter(each => each.assignmentId !== existingAssignmentId);
  // The check for an empty id is needed: with nobody chosen, an assignment without staff would
  // otherwise match.
  const isHersAlready = (bed: WardBedOption) =>
    staffId !== '' && coveredByOthers(bed).some(each => staffIdOf(each) === staffId);
  // These beds are shown ticked and locked, and they are not sent again when saving.
  const already = new Set(bedOptions?.filter(isHersAlready).map(bed => bed.bedId));
  // Whoever covers beds there in this shift is on the ward, also without a standing place.
  const isOutside = scopeWards.data !== undefined && !scopeWards.data.includes(wardId) && already.size === 0;
  // What comes above the beds while somebody reaches for one brings another under the pointer.
  const haveMoved = useJustChanged(
    JSON.stringify([availability.data?.map(({ message }) => message), isOutside]),
  );
  // `picked` itself keeps those beds, so they come back for another person. With beds 1 and 2
  // picked and 2 already covered by the first person, `ticked` is 1. After switching to somebody
  // without beds it is 1 and 2 again.
  const ticked = picked.filter(id => !already.has(id));
  // Whoever covers one of the ticked beds through another assignment need not be found for it
  // again. The set grows and shrinks with the ticks.
  const isBusyThere = new Set([
    ...excludeStaffIds,
    ...(bedOptions ?? [])
      .filter(bed => ticked.includes(bed.bedId))
      .flatMap(coveredByOthers)
      .map(staffIdOf),
  ]);

  // Ticked beds come first, then the rest by number, with digits compared as numbers so that MW-2
  // stands before MW-10. The search narrows only what is listed: a ticked bed that it hides is
  // still saved.
  const beds = (bedOptions ?? [])
    .filter(bed =>
      [bed.bedNumber, bed.roomNumber, props.patientNameForBed?.(bed.bedId)].some(text =>
        holdsTyped(asText(text), search),
      ),
    )
    .toSorted(
      (a, b) =>
        Number(ticked.includes(b.bedId)) - Number(ticked.includes(a.bedId)) ||
        a.bedNumber.localeCompare(b.bedNumber, 'en', { numeric: true }),
    );
  // Starts from `ticked`, so the first toggle also drops beds from `picked` that the current
  // person covers already.
  const toggle = (id: string) =>
    setPicked(ticked.includes(id) ? ticked.filter(each => each !== id) : [...ticked, id]);

  // Sends the beds without the locked ones. The standing change goes along only while the nurse is
  // known to be outside the ward and 'ward' is chosen, together with the wards she has now.
  const save = useAction(
    () =>
      saveBedCover({
        staffId,
        wardId,
        wardName,
        shift: { shiftDate, shiftType },
        bedIds: ticked,
        isLocked: lockedStaff !== undefined,
        existing: existingAssignmentId
          ? {
              assignmentId: existingAssignmentId,
              bedIds: props.currentBedIds ?? bedIds,
              keepOnWardWhenEmpty,
            }
          : undefined,
        addToWard: isOutside && isOnWardToo ? { userId, wardIds: scopeWards.data ?? [] } : undefined,
      }),
    {
      done: false,
      failed: 'Failed to update assignment',
      // A result with a problem still counts as done: the problem is shown instead of the message,
      // and the parent reads anew and the dialog closes either way.
      onDone: ({ message, problem }) => {
        if (problem) Toast.error(problem, 10_000);
        else Toast.success(message);
        // Called before closing, so the parent hears of the change while the dialog is still
        // there.
        onSaved();
        onClose();
      },
    },
  );

  // Changing a cover goes before a locked person, so with both the title says Reassign.
  const what = existingAssignmentId ? 'Reassign Staff' : lockedStaff ? 'Assign beds' : 'Assign Staff';
  // A shift that has no option is shown by its raw value.
  const shift = SHIFT_OPTIONS.find(option => option.value === shiftType)?.label ?? shiftType;
  // Stays empty when only `initialStaffId` is known, and the texts below then say 'this person' or
  // 'This nurse'.
  const named = lockedStaff ?? (person && { name: staffName(person), role });
  return (
    <Dialog
      title={[what, wardName].filter(Boolean).join(' — ')}
      sub={`${formatDay(shiftDate)} · ${shift}`}
      onClose={onClose}
      busy={save.busy}
      onSubmit={save.run}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" disabled={save.busy}>
            {save.busy ? 'Saving…' : 'Assign'}
          </Button>
        </>
      )}
    >
      <ActionError of={save} />
      {existingAssignmentId && (
        <Text size="sm" mb="sm">
          This changes which beds {named?.name ?? 'this person'} covers. To give a bed to somebody else, open
          the bed and assign them there.
        </Text>
      )}
      {lockedStaff ? (
        <Text size="sm" mb="md">
          Staff Member: <b>{lockedStaff.name}</b> <Tag>{lockedStaff.role}</Tag>
        </Text>
      ) : (
        <>
          <Select
            label="Role"
            mb="sm"
            allowDeselect={false}
            data={NURSES}
            value={role}
            onChange={next => {
              setRole(next ?? 'Nurse');
              // The search is bound to the role, so a person found under the old one must not stay
              // chosen.
              setPerson(null);
            }}
          />
          <StaffSearch
            label="Staff Member"
            placeholder="Search staff by name…"
            mb="md"
            value={person}
            onChange={setPerson}
            search={async (text, signal) => {
              const found = await searchStaff(text, role, signal);
              // Filtered after the search, because who is busy depends on the ticks in this dialog
              // and the search is given only text and role.
              return found.filter(each => !isBusyThere.has(idOf(each)));
            }}
          />
        </>
      )}
      {/* Mostly it is one note, which has its line before it comes. */}
      <Box mih={staffId ? 26 : undefined}>
        {availability.data?.map(({ code, severity, message }) => (
          <Text key={code} size="sm" mb="xs" c={severity === 'warning' ? undefined : 'critical.7'}>
            {severity === 'warning' ? 'ℹ' : '⚠'} {message}
          </Text>
        ))}
      </Box>
      {isOutside && (
        <Radio.Group
          mb="md"
          value={isOnWardToo ? 'ward' : 'beds'}
          onChange={choice => setOnWardToo(choice === 'ward')}
          label={`${named?.name ?? 'This nurse'} is not on ${wardName || 'this ward'}. Covering these beds will show her the ward's patients.`}
        >
          <Radio
            mt="xs"
            value="beds"
            label={
              <>
                Just these beds, this shift <Tag color="info">recommended</Tag>
              </>
            }
            description="She covers the patients in these beds. The ward leaves her list when the cover ends."
          />
          <Radio
            mt="xs"
            value="ward"
            label={`Add her to ${wardName || 'this ward'} as well`}
            description="A standing change: she sees every patient on this ward from now on, on every shift, until an administrator removes it."
          />
        </Radio.Group>
      )}
      {/* A note that comes late must not push another bed under the pointer. */}
      <Below of={lockedStaff ? [availability, scopeWards] : []}>
        <fieldset className="nbc-beds" data-moved={haveMoved || undefined}>
          <legend>Beds to Cover</legend>
          {bedOptions ? (
            <>
              <TextInput
                type="search"
                size="xs"
                aria-label="Search bed, room, or patient name…"
                placeholder="Search bed, room, or patient name…"
                value={search}
                onChange={event => setSearch(event.currentTarget.value)}
              />
              <div>
                {beds.map(bed => {
                  // Fixed beds are not in `ticked`, so they must be marked as checked separately.
                  const isFixed = already.has(bed.bedId);
                  // First names only, and an assignment without one is left out of the note.
                  const others = coveredByOthers(bed)
                    .map(each => asText(each.staff?.firstName))
                    .filter(Boolean);
                  return (
                    <Checkbox
                      key={bed.bedId}
                      size="xs"
                      checked={isFixed || ticked.includes(bed.bedId)}
                      disabled={isFixed}
                      onChange={() => toggle(bed.bedId)}
                      label={`${bed.bedNumber}${bed.roomNumber ? ` — Room ${bed.roomNumber}` : ''}`}
                      description={
                        isFixed
                          ? 'already covered by this staff member'
                          : others.length > 0 && `also covered by ${others.join(', ')}`
                      }
                    />
                  );
                })}
              </div>
            </>
          ) : (
            <Text size="sm">{props.bedLabel || 'This bed'}</Text>
          )}
        </fieldset>
      </Below>
    </Dialog>
  );
}
