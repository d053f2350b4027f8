/*
 * Shows one ward in one shift: its beds with those who cover them, the people on the ward and the
 * load of each, and lets leading staff assign, change or end cover. The ward and shift chosen in
 * the header drive the loaders, and the patients from the bed tiles are matched to the coverage by
 * bed id. Two pieces of state open the dialogs: bed holds the id of the bed looked at, open the
 * starting values of the assignment form. Either one keeps the shift from moving on. Ending a
 * cover or saving the form reloads coverage, people and loads together.
 */
import { Alert, Button, Group, Select } from '@mantine/core';
import { useState } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { isHeld } from '#areas/inpatient/shared/bedFacts';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { SHIFT_OPTIONS } from '#areas/tasks/vocabulary';
import { counted } from '#core/display/counts';
import { asText, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Rows } from '#ui/page/Rows';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { type CoverageAssignment, nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { comingShift, getCurrentShift, isShiftOver, type Shift, type ShiftType } from '../services/shifts';
import { staffLoads, staffName } from '../services/staffCover';
import { AssignBedsModal, type AssignBedsModalProps } from '../shared/AssignBedsModal';
import { BedStaffingCard } from '../shared/BedStaffingCard';
import { useMyPatients } from '../shared/useMyPatients';
import { bulkOutcome } from './bulkOutcome';
import {
  BedCoverageTile,
  type LockedStaff,
  NurseLoadCard,
  OnShiftRow,
  type StaffingRights,
} from './StaffingPieces';
import { useShownShift } from './useShownShift';
import './staffing.css';

/** The server decides by itself; others see how their ward is staffed. */
function rightsOf(user: ScreenProps['user'], shift: Shift): StaffingRights {
  // The pattern is not anchored, so a role counts as leading when one of these phrases stands
  // anywhere in it.
  const leads = normalizeUserRoles(user).some(role => /head nurse|charge nurse|admin/.test(role));
  const mayChange = leads && !isShiftOver(shift);
  // Rounds begin at once: whoever comes tomorrow cannot go on them.
  const isToCome = isShiftOver(getCurrentShift(), shift);
  // For a past shift all three are false, for the current one a leading user has all three, and
  // for tomorrow's morning assigning and ending stay while rounding is off.
  return { mayAssign: mayChange, mayStartRounding: mayChange && !isToCome, mayEnd: mayChange };
}

/** In the afternoon "Morning" is at first that of today: beds given there would leave tomorrow's patients to nobody. */
function ShiftIsOver({ shiftType, onShow }: { shiftType: ShiftType; onShow: (shift: Shift) => void }) {
  // The button takes its name from shiftType and its day from next, but a click hands over next as
  // a whole, so both must be of the same shift type.
  const next = comingShift(shiftType);
  const name = SHIFT_OPTIONS.find(({ value }) => value === shiftType)?.label;
  return (
    <Alert color="yellow" role="status" mb="md">
      <Group justify="space-between">
        This shift is over: it can only be read, and who lay in the beds is not shown.
        <Button size="xs" variant="default" onClick={() => onShow(next)}>
          {`Show ${name}, ${formatDay(next.shiftDate)}`}
        </Button>
      </Group>
    </Alert>
  );
}

/**
 * What is left out here the view passes itself when it renders the form. The state then holds only
 * what differs from one opening to the next, and ward, shift and bed options come from the current
 * render.
 */
type Opened = Omit<
  AssignBedsModalProps,
  'onClose' | 'onSaved' | 'shiftDate' | 'shiftType' | 'bedOptions' | 'wardId' | 'wardName'
>;

/** Who covers which beds of a ward in one shift. */
export function NurseWardRosterView(props: ScreenProps) {
  const { user } = props;
  // Undefined until somebody picks a ward or acts on a load card; until then the ward is derived
  // below.
  const [chosen, setChosen] = useState<string>();
  const [open, setOpen] = useState<Opened>();
  const [bed, setBed] = useState<string>();
  // The flag holds the shift while a dialog or the form is open. A form opened at 21:59 for the
  // afternoon still saves for the afternoon after 22:00, instead of giving the beds for the night.
  const [shift, setShift] = useShownShift(open !== undefined || bed !== undefined);
  const rights = rightsOf(user, shift);
  const prompt = usePrompt();
  const [message, setMessage] = useState<{ kind: 'info' | 'error'; text: string }>();
  const mine = useMyPatients(user);
  const zone = useRosterZone();
  const wards = useLoaded({
    remember: 'nursing.wards',
    choice: [getFacilityId()],
    load: signal => bedManagementService.getWards(undefined, signal),
  });
  // A picked ward goes first, then the one where the user is active, then the first of the
  // facility. While the user's own ward is still being read this is empty, so the page doesn't
  // load the first ward and then jump to another. The loaders below wait as long as it is empty.
  const wardId = chosen ?? mine.data?.active?.wardId ?? (mine.loading ? '' : (wards.data?.[0]?.id ?? ''));
  const wardName = wards.data?.find(ward => ward.id === wardId)?.name;
  // Shared by the next two loaders, so that the tiles and the list of people follow the same ward
  // and shift.
  const ofWard = { choice: [wardId, shift], when: wardId !== '', changes: ['nurse-ward-assignments'] };
  const coverage = useLoaded({
    ...ofWard,
    load: signal => nurseWardAssignmentService.getWardCoverage(wardId, shift, signal),
  });
  const onShift = useLoaded({
    ...ofWard,
    load: signal => nurseWardAssignmentService.getWardOnShift(wardId, shift, signal),
  });
  // The shift is not part of the choice: these tiles tell who lies in the beds now, whichever
  // shift is shown. That is why they are set aside below for a past shift.
  const tiles = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getBedTiles(wardId, undefined, signal),
  });
  // Whoever works here, with all that they cover elsewhere.
  const loads = useLoaded({
    choice: [getFacilityId(), shift, wardId],
    when: wardId !== '',
    changes: ['nurse-ward-assignments'],
    // The whole facility is asked and then narrowed to people with at least one group on this
    // ward. Somebody with three beds here and two elsewhere keeps both groups, so the card shows
    // the full load; somebody with beds only elsewhere drops out. The filter reads wardId, so it
    // has to be in the choice too.
    load: async signal => {
      const query = { ...shift, includeUnbedded: true };
      const people = staffLoads(await nurseWardAssignmentService.getFacilityStaffCoverage(query, signal));
      return people.filter(load => load.assignments.some(group => group.wardId === wardId));
    },
  });
  // The tiles are left out, because a change of cover moves no patient.
  const reload = async () => {
    await Promise.all([coverage.reload(), onShift.reload(), loads.reload()]);
  };
  const isOver = isShiftOver(shift);
  // Others may have lain in the beds of a past shift: the patients of now, and their alarms, belong to this one.
  const records = new Map((isOver ? [] : (tiles.data ?? [])).map(bed => [bed.id, bed]));
  // A bed without a record counts as empty. While the tiles are loading, and in a past shift, this
  // is false for every bed, so neither the tag nor the warning reports patients.
  const hasPatient = ({ bedId }: { bedId?: string }) => {
    const bed = records.get(asText(bedId));
    return bed !== undefined && isHeld(bed);
  };
  /** Patients in beds that nobody covers. */
  const alone = (coverage.data ?? []).filter(bed => bed.assignments.length === 0 && hasPatient(bed)).length;
  /** Of other wards it is not known here who else covers their beds. */
  const warningOf = (bedIds: readonly string[], assignmentIds: readonly string[]) => {
    // A bed is left alone when each of its assignments is among those that end. If X covers beds 1
    // and 2 and Y also covers bed 2, ending X counts bed 1 only. A bed that nobody covers already
    // counts as well, since every is true for an empty list.
    const left = (coverage.data ?? []).filter(
      ({ bedId, assignments }) =>
        bedIds.includes(asText(bedId)) &&
        hasPatient({ bedId }) &&
        assignments.every(each => assignmentIds.includes(asText(each.assignmentId))),
    ).length;
    // Undefined rather than a sentence about zero patients, so that callers can simply drop it.
    return left > 0 ? `Then nobody looks after ${counted(left, 'patient')} in this shift.` : undefined;
  };
  // Until the wards are there, none can be chosen.
  const waiting = !wards.error && wards.data?.length !== 0 && <SkeletonRows />;
  const assign = (staff: LockedStaff) => setOpen({ lockedStaff: staff });

  // Looked up anew in each render rather than kept in state, so the open dialog shows the new
  // assignments after a reload. If the bed is not in the coverage, as after a change of ward, no
  // dialog is drawn.
  const shownBed = coverage.data?.find(each => each.bedId === bed);
  const reassign = ({ assignmentId = '', staff = {}, publishedRoster }: CoverageAssignment) => {
    // The assignment may cover more beds than the one whose dialog is open. The form has to start
    // with all of them, or the others would be missing from the choice.
    const covered = coverage.data?.filter(each =>
      each.assignments.some(own => own.assignmentId === assignmentId),
    );
    const bedIds = (covered ?? []).map(each => asText(each.bedId));
    // React applies this and the next update in one render, so the dialog gives way to the form
    // without a moment in which the shift is free to move.
    setBed(undefined);
    setOpen({
      existingAssignmentId: assignmentId,
      bedIds,
      currentBedIds: bedIds,
      keepOnWardWhenEmpty: publishedRoster === true,
      lockedStaff: { id: staff.id ?? '', name: staffName(staff), role: staff.role ?? 'Nurse' },
    });
  };
  const endCover = async ({ assignmentId = '', staff = {} }: CoverageAssignment) => {
    const name = staffName(staff);
    const title = `End ${name}'s coverage for this shift?`;
    const words = { confirmLabel: 'End cover', cancelLabel: 'Keep cover', danger: true };
    const covered = (coverage.data ?? []).filter(each =>
      each.assignments.some(own => own.assignmentId === assignmentId),
    );
    // Only this one assignment ends, so a bed that a colleague also covers is not counted in the
    // warning.
    const left = warningOf(
      covered.map(({ bedId }) => asText(bedId)),
      [assignmentId],
    );
    const message = ['This ends it for all beds of the assignment.', left].filter(Boolean).join(' ');
    // A refusal leaves everything as it was, with the bed's dialog still open behind the question.
    if (!(await prompt.confirm({ title, message, ...words }))) return;
    // A failed request becomes a result here instead of an exception, so the steps below run
    // either way: the outcome is told, the dialog closes and the lists are read again. The array
    // is the form that bulkOutcome takes.
    const results = await Promise.allSettled([nurseWardAssignmentService.end(assignmentId)]);
    setMessage(bulkOutcome(results, `${name}'s coverage ended for ${wardName ?? 'this ward'}.`));
    setBed(undefined);
    await reload();
  };

  return (
    <AdminDashboardShell {...props} activePage="wardStaffing" breadcrumbItems={['Ward Staffing']}>
      <PageHeader title="Ward Staffing">
        <Select
          aria-label="Ward"
          w={210}
          searchable
          allowDeselect={false}
          data={(wards.data ?? []).map(ward => ({ value: ward.id, label: ward.name }))}
          value={wardId || null}
          onChange={id => setChosen(id ?? undefined)}
        />
        <DateInput
          aria-label="Shift date"
          max=""
          w={150}
          value={shift.shiftDate}
          onChange={event =>
            event.target.value && setShift({ shiftDate: event.target.value, shiftType: shift.shiftType })
          }
        />
        <Select
          aria-label="Shift"
          w={130}
          allowDeselect={false}
          data={SHIFT_OPTIONS}
          value={shift.shiftType}
          onChange={type => type && setShift({ shiftDate: shift.shiftDate, shiftType: type as ShiftType })}
        />
      </PageHeader>
      {isOver && <ShiftIsOver shiftType={shift.shiftType} onShow={setShift} />}
      {message && (
        <Alert
          mb="md"
          role={message.kind === 'error' ? 'alert' : 'status'}
          color={message.kind === 'error' ? 'red' : 'info'}
          withCloseButton
          onClose={() => setMessage(undefined)}
        >
          {message.text}
        </Alert>
      )}
      <div className="nws-columns">
        <div>
          <PageCard
            title={`Beds${wardName ? ` of ${wardName}` : ''}`}
            tools={alone > 0 && <Tag color="critical">{`Nobody for ${counted(alone, 'patient')}`}</Tag>}
          >
            {wards.data?.length === 0 && <EmptyState size="small" title="This facility has no wards" />}
            <Loaded
              from={coverage}
              also={[tiles]}
              failed="The cover of this ward could not be loaded."
              empty="No beds in this ward"
              waiting={waiting}
            >
              {beds => (
                <div className="nws-tiles">
                  {beds.map(bed => (
                    <BedCoverageTile
                      key={asText(bed.bedId)}
                      bed={bed}
                      record={records.get(asText(bed.bedId))}
                      onOpen={() => setBed(asText(bed.bedId))}
                    />
                  ))}
                </div>
              )}
            </Loaded>
          </PageCard>
          {/* The beds above would push it away under the pointer. */}
          {!coverage.waiting && (
            <Below of={[coverage, tiles]}>
              <PageCard title="On this ward" count={onShift.data?.length} flush>
                <Loaded
                  from={onShift}
                  failed="Who is on this ward could not be loaded."
                  empty="Nobody is on this ward in this shift"
                >
                  {rows => (
                    <Rows label="On this ward" rows={rows}>
                      {entry => (
                        <OnShiftRow
                          key={idOf(entry.staff)}
                          entry={entry}
                          zone={zone}
                          mayAssign={rights.mayAssign}
                          onAssign={assign}
                        />
                      )}
                    </Rows>
                  )}
                </Loaded>
              </PageCard>
            </Below>
          )}
        </div>
        <PageCard title="Load" flush>
          <Loaded
            from={loads}
            failed="The staff's load could not be loaded."
            empty="Nobody covers beds in this shift"
            waiting={waiting}
          >
            {people => (
              <Rows label="Load" rows={people} pageSize={12}>
                {load => (
                  <li key={load.staff.id}>
                    <NurseLoadCard
                      load={load}
                      shift={shift}
                      rights={rights}
                      warningOf={warningOf}
                      onMessage={setMessage}
                      reload={reload}
                      onAssign={(staff, group) => {
                        // A load card also shows groups of other wards. The form takes its ward
                        // and bed options from the page, so the page has to move to the group's
                        // ward first, or the beds offered would be those of the ward shown before.
                        setChosen(group.wardId);
                        assign(staff);
                      }}
                      onReassign={(staff, group) => {
                        setChosen(group.wardId);
                        // Taken from the group and not from the coverage as in reassign: after a
                        // change of ward the coverage at hand may still be that of the former one.
                        const bedIds = group.entries.map(bed => bed.bedId);
                        setOpen({
                          lockedStaff: staff,
                          bedIds,
                          currentBedIds: bedIds,
                          existingAssignmentId: group.assignmentIds[0],
                          keepOnWardWhenEmpty: group.fromRoster,
                        });
                      }}
                    />
                  </li>
                )}
              </Rows>
            )}
          </Loaded>
        </PageCard>
      </div>
      {shownBed && (
        <Dialog
          title={`Bed ${asText(shownBed.bedNumber)}`}
          sub={records.get(asText(shownBed.bedId))?.patientName}
          onClose={() => setBed(undefined)}
        >
          <BedStaffingCard
            {...shift}
            assignments={shownBed.assignments}
            canAssign={rights.mayAssign}
            canEnd={rights.mayEnd}
            onAssignClick={() => {
              // Clearing the state doesn't touch shownBed within this handler, so its id can still
              // be read on the next line.
              setBed(undefined);
              // Here the bed is given and the person is open, the reverse of assign, which gives
              // the person and no beds.
              setOpen({ bedIds: [asText(shownBed.bedId)] });
            }}
            onReassignClick={reassign}
            onEndClick={endCover}
          />
        </Dialog>
      )}
      {open && coverage.data && (
        <AssignBedsModal
          {...open}
          {...shift}
          wardId={wardId}
          wardName={wardName}
          bedOptions={coverage.data.map(bed => ({
            bedId: asText(bed.bedId),
            bedNumber: asText(bed.bedNumber),
            roomNumber: asText(bed.roomNumber),
            assignments: bed.assignments,
          }))}
          patientNameForBed={id => records.get(id)?.patientName}
          onSaved={() => void reload()}
          onClose={() => setOpen(undefined)}
        />
      )}
    </AdminDashboardShell>
  );
}
