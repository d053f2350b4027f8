import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { nurseActionsService } from '#areas/nursing/services/nurseActionsService';
import { nurseChartActionsDiffer } from '#areas/nursing/services/nurseChartActions';
import { nurseScopeService } from '#areas/nursing/services/nurseScopeService';
import { raise } from '#core/events/windowEvents';
import { storageService } from '#core/files/storageService';
import { apiErrorMessage } from '#core/kit/errors';
import { isSameName } from '#core/kit/searchText';
import { getCurrentUser } from '#core/session/sessionStore';
import { staffMemberOf } from '../services/staffMember';
import { changedStaffBody, newStaffBody } from '../services/staffPayload';
import { staffService } from '../services/staffService';
import { isNurseRole } from '../vocabulary';
import type { StaffForm } from './staffForm';
import { loadDepartments } from './useStaffPlaces';

export interface NamedDepartment {
  id: string;
  name: string;
}

/** Something that follows a new account, and fails alone. */
export interface FollowUp {
  id: string;
  /** Said once it is done. */
  done: string;
  /** Said where it failed, with the reason. */
  failed: (reason: string) => string;
  run: () => Promise<unknown>;
}
export interface FollowedUp extends FollowUp {
  problem?: string;
}

/** Somebody who was just added, with the only copy of their password. */
export interface AddedStaff {
  name: string;
  username: string;
  password: string;
  role: string;
  /** The account waits on this device: it does not exist yet and may still be refused. */
  waits: boolean;
  steps: FollowedUp[];
  /** What has to be done by hand once it exists. */
  later: string[];
}

export async function runStep(step: FollowUp): Promise<FollowedUp> {
  try {
    await step.run();
    return { ...step, problem: undefined };
  } catch (error) {
    return { ...step, problem: step.failed(apiErrorMessage(error).replace(/\.$/, '')) };
  }
}

/** Sends a picture of somebody and puts it into their record. */
async function savePicture(photo: File, userId: string, recordId: string): Promise<void> {
  const key = storageService.extractUploadKey(await storageService.uploadStaffProfilePic(photo, userId));
  if (!key) throw new Error('the picture was not stored');
  await staffService.update(recordId, { profilePicture: key });
  const own = getCurrentUser();
  // Their own frame shows them, too.
  if (own && [own.id, own._id].includes(userId))
    raise('velto:avatar-updated', { avatar: (await storageService.resolveImageUrl(key)) ?? key });
}

/** The record of somebody who was just added. A server may only say that it has done it. */
async function createdPerson(answer: unknown, email: string) {
  const made = staffMemberOf.written(answer);
  if (made._id || (made as { _isLocal?: boolean })._isLocal) return made;
  const found = await staffService.getAll({ search: email, limit: 20 }).catch(() => []);
  return found.find(person => person.email.toLowerCase() === email.toLowerCase()) ?? made;
}

/** The departments that a new head is to run: those that were ticked, and their own. */
function departmentsToRun(form: StaffForm, departments: readonly NamedDepartment[]): NamedDepartment[] {
  if (form.role !== 'Department Admin') return [];
  return departments.filter(
    ({ id, name }) => form.adminDepartmentIds.includes(id) || isSameName(name, form.department),
  );
}

function followUps(
  form: StaffForm,
  { userId, recordId }: { userId: string; recordId: string },
  departments: readonly NamedDepartment[] | undefined,
): FollowUp[] {
  const { photo, scope, actions } = form;
  const appoint = ({ id }: NamedDepartment) =>
    departmentWorkspaceService.appointAdmin(id, {
      userId,
      reason: 'Appointed when the staff member was added',
    });
  const runsSome =
    form.role === 'Department Admin' && (form.department !== '' || form.adminDepartmentIds.length > 0);
  const steps: (FollowUp | false | null)[] = [
    photo && {
      id: 'photo',
      done: 'The picture is stored.',
      failed: reason => `Could not store the picture (${reason}).`,
      run: () => savePicture(photo, userId, recordId),
    },
    ...departmentsToRun(form, departments ?? []).map(
      (department): FollowUp => ({
        id: `run ${department.id}`,
        done: `Runs ${department.name}.`,
        failed: reason => `Could not appoint them to: ${department.name} (${reason}).`,
        run: () => appoint(department),
      }),
    ),
    // The form was saved before the departments were known.
    !departments &&
      runsSome && {
        id: 'run',
        done: 'Runs their departments.',
        failed: reason => `Could not appoint them to their departments (${reason}).`,
        run: async () => {
          for (const each of departmentsToRun(form, await loadDepartments())) await appoint(each);
        },
      },
    isNurseRole(form.role) &&
      scope && {
        id: 'scope',
        done: 'What patients she can see is saved.',
        failed: reason =>
          `Could not save what patients she can see (${reason}). Until it is set, she sees only those assigned to her.`,
        run: () => nurseScopeService.decide(userId, scope),
      },
    isNurseRole(form.role) &&
      actions && {
        id: 'actions',
        done: 'What she can do on a patient’s chart is saved.',
        failed: reason =>
          `Could not save what she can do on a patient’s chart (${reason}). Set it on her profile.`,
        run: () => nurseActionsService.set(userId, actions),
      },
  ];
  return steps.filter(step => step !== false && step !== null);
}

/** Makes the account first. What follows fails alone, and is told with the password. */
export async function addStaff(
  form: StaffForm,
  password: string,
  departments: readonly NamedDepartment[] | undefined,
): Promise<AddedStaff> {
  const body = newStaffBody(form, password);
  const made = await createdPerson(await staffService.create(body), form.email);
  const waits = (made as { _isLocal?: boolean })._isLocal === true || made._id.startsWith('local_');
  const about = {
    name: `${form.firstName.trim()} ${form.lastName.trim()}`,
    username: form.username.trim() || made.username,
    password,
    role: form.role,
    waits,
  };
  const userId = made.userId || made._id;
  const steps = followUps(form, { userId, recordId: made._id }, departments);
  if (waits || !userId) {
    const by: Record<string, string> = {
      photo: 'Add the picture once back online.',
      scope: 'Set what patients she can see once back online.',
      actions: 'Set what she can do on a patient’s chart once back online.',
    };
    const later = steps.map(({ id }) => by[id] ?? 'Appoint them to their departments once back online.');
    return { ...about, steps: [], later: [...new Set(later)] };
  }
  const followed: FollowedUp[] = [];
  // One after the other: a list of failures then reads in the order of the form.
  for (const step of steps) followed.push(await runStep(step));
  return { ...about, steps: followed, later: [] };
}

interface Changed {
  _id: string;
  userId: string;
}

/** What was changed of somebody. Answers what could not be done besides, in a sentence. */
export async function changeStaff(
  { _id, userId }: Changed,
  form: StaffForm,
  before: StaffForm,
  { hasDefaultScope, hasDefaultActions }: { hasDefaultScope: boolean; hasDefaultActions: boolean },
): Promise<string | undefined> {
  const becomesNurse = isNurseRole(form.role) && !isNurseRole(before.role);
  const saveRights = async () => {
    if (!isNurseRole(form.role) || !userId) return;
    const isNewScope = JSON.stringify(form.scope) !== JSON.stringify(before.scope);
    if (form.scope && (becomesNurse || hasDefaultScope || isNewScope))
      await nurseScopeService.decide(userId, form.scope);
    if (form.actions && (hasDefaultActions || nurseChartActionsDiffer(form.actions, before.actions)))
      await nurseActionsService.set(userId, form.actions);
  };
  // Nobody but a nurse can have a nurse's rights.
  if (!becomesNurse) await saveRights();
  const body = changedStaffBody(form, before);
  if (Object.keys(body).length > 0) await staffService.update(_id, body);
  if (becomesNurse) await saveRights();
  if (!form.photo) return undefined;
  return savePicture(form.photo, userId || _id, _id).then(
    () => undefined,
    error => `The picture could not be stored (${apiErrorMessage(error)}). Choose it again later.`,
  );
}
