/*
 * Leads through an assignment in two steps: first the people, then the department, which is
 * skipped when the caller has fixed it. One component keeps the state of both steps and draws one
 * dialog at a time, so the people picked survive going back. Departments are loaded only once the
 * second step opens. Both ways end in finish, which checks a transfer and runs the caller's
 * onConfirm; messages appear in the first step, so a problem leads back there.
 */
import { Button, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import type { CareAssignment } from '../../services/careAssignment';
import { careTeamService } from '../../services/careTeamService';
import {
  AssignDepartmentModal,
  type DepartmentDecision,
  type ExistingDepartment,
} from './AssignDepartmentModal';
import type { DepartmentMode } from './assignDepartmentRules';
import { findClinicians } from './findClinicians';
import { departmentIn, loadServedDepartments } from './servedDepartments';

/**
 * A found person whose account and display name are settled, so that a caller need not work them
 * out again.
 */
export interface PickedClinician extends FoundStaff {
  userId: string;
  name: string;
}

/**
 * At least one of doctor and nurse is set. The source department is null when nothing is
 * transferred.
 */
export interface StaffDecision {
  doctor?: PickedClinician;
  nurse?: PickedClinician;
  departmentId: string | null;
  mode: DepartmentMode;
  transferFromDepartmentId: string | null;
}

interface AssignStaffModalProps {
  isOpen: boolean;
  /** The patient's record identifier: tells the departments that look after them already. */
  patientId?: string;
  patientName?: string;
  /** The department is settled, so that only the people are asked for. */
  fixedDepartmentId?: string;
  /** Makes the assignment. A failure is shown and leaves the dialog open; the caller closes it after success. */
  onConfirm: (decision: StaffDecision) => Promise<unknown> | unknown;
  onClose: () => void;
}

/** Picks a doctor and/or a nurse for a patient, and the department that this happens under. */
export function AssignStaffModal(props: AssignStaffModalProps) {
  // Mounted only while open, so people picked and messages shown do not carry over to the next
  // opening.
  return props.isOpen ? <AssignStaffDialog {...props} /> : null;
}

/**
 * The account named by userId goes first; the identifiers of the found entry itself serve only
 * when that gives nothing.
 */
const accountOf = (person: FoundStaff): string =>
  idOf(person.userId) || asText(firstOf(person._id, person.id));

const pickedOf = (person: FoundStaff | null): PickedClinician | undefined =>
  person ? { ...person, userId: accountOf(person), name: getUserDisplayName(person, 'Unknown') } : undefined;

/** Where the patient's care team of now comes from; nothing when nobody can say without the server. */
async function loadExistingDepartments(
  patientId: string | undefined,
  signal: AbortSignal,
): Promise<ExistingDepartment[] | undefined> {
  // An empty list means that no department is known to be left, whereas undefined means that
  // nobody could find out. The dialog treats the two differently, so they must not be merged.
  if (!patientId) return [];
  let team: CareAssignment[];
  try {
    team = (await careTeamService.getCareTeam(patientId, {}, signal)).active;
  } catch (error) {
    // Being offline is an answer of its own and lets the assignment go on. Any other error is
    // passed up and fails the whole load.
    if (isOfflineError(error)) return undefined;
    throw error;
  }
  // Several team members may share a department: a doctor and a nurse who are both in d1 give one
  // entry. Members lacking either the identifier or the name of a department are left out. If
  // names differ for one identifier, the later one stays.
  const names = new Map<string, string>();
  for (const { departmentId, department } of team)
    if (departmentId && department) names.set(departmentId, department);
  return [...names].map(([departmentId, name]) => ({ departmentId, name }));
}

/**
 * Made once for the module, so the search boxes get the same function on each render.
 */
const findDoctors = findClinicians('Doctor');
const findNurses = findClinicians('Nurse');

const NOBODY = 'Select a doctor and/or a nurse to assign.';
const NO_SOURCE = 'Select the department that the patient is transferred from.';

function AssignStaffDialog(props: AssignStaffModalProps) {
  const { patientId, patientName, fixedDepartmentId, onConfirm, onClose } = props;
  const [doctor, setDoctor] = useState<FoundStaff | null>(null);
  const [nurse, setNurse] = useState<FoundStaff | null>(null);
  // Decides which of the two dialogs is drawn. Setting it to false unmounts the department dialog,
  // and the answers given there are lost.
  const [isAsking, setIsAsking] = useState(false);
  // Holds what is found wrong before anything is sent; a failed assignment has its message in the
  // action instead.
  const [problem, setProblem] = useState('');
  // On failure the department dialog gives way to the staff dialog, because only that one shows
  // the message.
  const assign = useAction(async (decision: StaffDecision) => onConfirm(decision), {
    done: false,
    failed: 'The staff could not be assigned. Please try again.',
    onFailed: () => setIsAsking(false),
  });
  const { busy } = assign;
  const message = problem || assign.error;
  const forget = () => {
    setProblem('');
    assign.clearError();
  };
  // With both picked, the doctor's departments are offered and the nurse is assigned under the
  // same one.
  const clinician = pickedOf(doctor ?? nurse);
  // Spreading undefined gives an empty object, so this also works before anybody is picked.
  const own = departmentIn({ ...clinician });

  // Loads for the clinician and patient named in the choice, and not before the second step has
  // opened.
  const places = useLoaded({
    choice: [clinician?.userId, patientId],
    when: isAsking && clinician !== undefined,
    load: async signal => {
      // Both are fetched side by side and wanted together: if either is rejected there is no data
      // at all. An offline care team does not reject, so the departments can still be offered
      // then.
      const [departments, existing] = await Promise.all([
        loadServedDepartments(clinician?.userId ?? '', own ? [{ ...own, isHome: true }] : [], signal),
        loadExistingDepartments(patientId, signal),
      ]);
      return { departments, existing };
    },
  });

  // The last step of both ways. A transfer without a source stops here, returning to the staff
  // dialog with the reason, and onConfirm is not called.
  const finish = async (decision: Pick<DepartmentDecision, 'departmentId' | 'mode' | 'transferFromId'>) => {
    const { departmentId, mode, transferFromId } = decision;
    // Without a department to leave nothing would be transferred, though it would look so.
    if (mode === 'transfer' && !transferFromId) {
      setProblem(NO_SOURCE);
      setIsAsking(false);
      return;
    }
    await assign.run({
      doctor: pickedOf(doctor),
      nurse: pickedOf(nurse),
      departmentId,
      mode,
      transferFromDepartmentId: transferFromId,
    });
  };
  // Old messages are cleared before going on, as the previous attempt's error would otherwise
  // still stand when the user comes back.
  const goOn = () => {
    if (!clinician) return setProblem(NOBODY);
    forget();
    if (!fixedDepartmentId) return setIsAsking(true);
    // A fixed department is always added by co-managing with no source, so it passes the transfer
    // check and takes the patient out of nowhere.
    void finish({ departmentId: fixedDepartmentId, mode: 'coManage', transferFromId: null });
  };

  if (isAsking) {
    // An error counts as failure only while there is nothing to show. If data is held, the choices
    // stay and the notice tells of their age.
    const failed = Boolean(places.error) && !places.data;
    // Data must have arrived first, or loading would look like not knowing. An empty list is
    // truthy, so a patient known to have no department does not count as unknown.
    const isPatientUnknown = places.data !== undefined && !places.data.existing;
    return (
      <AssignDepartmentModal
        isOpen
        patientName={patientName}
        clinicianName={clinician?.name}
        departments={places.data?.departments}
        existingDepartments={places.data?.existing}
        loading={places.loading}
        notice={
          places.data && (
            <>
              <Oldness from={places} />
              {isPatientUnknown && (
                <Text size="sm">
                  Which departments look after the patient already is not known without the server. They keep
                  the patient.
                </Text>
              )}
            </>
          )
        }
        // Without a department the patient would leave all of them, whichever they are.
        allowOffAssignment={!isPatientUnknown}
        failure={
          failed && (
            <LoadFailed
              what="The departments could not be loaded."
              error={places.error}
              onRetry={places.reload}
              busy={places.loading}
            />
          )
        }
        busy={busy}
        onConfirm={finish}
        onCancel={() => setIsAsking(false)}
      />
    );
  }
  return (
    <Dialog
      title="Assign staff"
      sub={patientName}
      onClose={onClose}
      onSubmit={goOn}
      busy={busy}
      foot={
        <>
          <Button variant="default" disabled={busy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" loading={busy}>
            {fixedDepartmentId ? 'Assign' : 'Continue'}
          </Button>
        </>
      }
    >
      <Stack gap="md">
        <StaffSearch
          label="Doctor"
          search={findDoctors}
          placeholder="Search doctors by name"
          value={doctor}
          onChange={setDoctor}
        />
        <StaffSearch
          label="Nurse"
          search={findNurses}
          placeholder="Search nurses by name"
          value={nurse}
          onChange={setNurse}
        />
        {message && (
          <Text size="sm" c="critical" role="alert">
            {message}
          </Text>
        )}
      </Stack>
    </Dialog>
  );
}
