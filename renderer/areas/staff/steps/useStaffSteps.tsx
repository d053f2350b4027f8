/*
 * Holds the steps that pages listing staff share: opening, messaging, assigning a task, adding,
 * editing and removing somebody. A page calls the returned actions, which set the state here, and
 * has to render the returned dialogs and, while there is one, the form in place of its list.
 * Rights decide whether adding opens a form and whether changing and removing are offered. What
 * was done goes back through the callbacks, which the page can use to reload.
 */
import { type ReactNode, useState } from 'react';
import { useOwnTop } from '#ui/data/useOwnTop';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import type { Navigate, ViewName } from '#ui/shell/views';
import { AddedStaffDialog } from '../editor/AddedStaffDialog';
import { AddStaffForm } from '../editor/AddStaffForm';
import { StaffForm } from '../editor/StaffForm';
import type { AddedStaff } from '../editor/saveStaff';
import { useStaffPlaces } from '../editor/useStaffPlaces';
import type { StaffRights } from '../management/useStaffRights';
import { DeleteStaffDialog } from '../profile/DeleteStaffDialog';
import { type Addressee, accountOf, type StaffMember } from '../services/staffMember';

const NewTaskDialog = lazyDialog(() =>
  import('#areas/tasks/shared/NewTaskDialog').then(m => m.NewTaskDialog),
);

interface Prefill {
  role: string;
  department: string;
  /** Of somebody who is to run departments: which. */
  adminDepartmentIds: string[];
}
/**
 * One state for both forms, so adding and editing cannot be open at once; undefined means that the
 * list is shown.
 */
type Form = { kind: 'add'; prefill?: Prefill } | { kind: 'edit'; person: StaffMember };

interface StaffStepsOptions {
  rights: StaffRights;
  onNavigate: Navigate;
  /** Where a doctor's page leads back to. */
  returnTo: ViewName;
  /** Shows somebody who is no doctor. */
  onOpen: (person: StaffMember) => void;
  /** Somebody was added, changed or removed. */
  onChanged: () => void;
  /** Whoever is shown may be gone. */
  onGone?: (person: StaffMember) => void;
  /**
   * Runs as soon as the person is saved, whereas onChanged follows when the dialog about the added
   * person is closed.
   */
  onAdded?: () => void;
  /** The form of somebody who exists was saved or left. */
  onEdited?: () => void;
}

/** What can be done with a member of staff, alike on every page that lists them. */
export function useStaffSteps(options: StaffStepsOptions) {
  const { rights, onNavigate, returnTo, onOpen, onChanged, onGone, onAdded, onEdited } = options;
  const [form, setForm] = useState<Form>();
  const [task, setTask] = useState<StaffMember>();
  const [removing, setRemoving] = useState<StaffMember>();
  const [added, setAdded] = useState<AddedStaff>();
  const places = useStaffPlaces();
  const close = () => setForm(undefined);
  useOwnTop(form !== undefined);

  // The right is checked at the call, so somebody without it gets a reason instead of a form.
  const add = (prefill?: Prefill) => {
    if (rights.canAdd) return setForm({ kind: 'add', prefill });
    Toast.error(
      rights.isOnlyDesk
        ? 'Receptionists are not allowed to add new staff.'
        : 'You are not allowed to add new staff.',
    );
  };
  // Waits for leave to abandon unsaved input; if that is refused, whatever is open stays as it is.
  const edit = async (person: StaffMember) => {
    if (await mayLeave()) setForm({ kind: 'edit', person });
  };
  const actions = {
    open: (person: StaffMember) => {
      // Looks for the word anywhere in the role and in either case, so "Senior Physician" also
      // leads to the doctor's page.
      if (/doctor|physician/i.test(person.role)) onNavigate('doctorProfile', { staff: person, returnTo });
      else onOpen(person);
    },
    // Without an account the messages open with no conversation chosen, as there is nobody to
    // address.
    message: (person: Addressee) =>
      onNavigate('messages', {
        ...(accountOf(person) && {
          openDirectWith: {
            userId: accountOf(person),
            displayName: person.name,
            avatarUrl: person.profilePicture,
          },
        }),
      }),
    assignTask: setTask,
    day: (person: StaffMember) => onNavigate('staffProfile', { staff: person }),
    edit: rights.canChange ? (person: StaffMember) => void edit(person) : undefined,
    remove: rights.canChange ? setRemoving : undefined,
  };

  // Keyed by person, so that a dialog for somebody else starts afresh and does not keep the state
  // of the one before.
  const dialogs: ReactNode = (
    <>
      {task && <NewTaskDialog key={task._id} staff={task} onClose={() => setTask(undefined)} />}
      {removing && (
        <DeleteStaffDialog
          key={removing._id}
          person={removing}
          onClose={() => setRemoving(undefined)}
          onDeleted={person => {
            // The dialog goes first, then the page can drop the person it may be showing, and last
            // it hears of the change.
            setRemoving(undefined);
            onGone?.(person);
            onChanged();
          }}
        />
      )}
      {added && (
        <AddedStaffDialog
          person={added}
          onClose={() => {
            // The change is reported here and not on saving, so the page hears of it once the
            // dialog has been closed.
            setAdded(undefined);
            onChanged();
          }}
        />
      )}
    </>
  );

  return {
    actions,
    // Takes no arguments, so that a button can call it directly without its click event being
    // taken for a prefill.
    add: () => add(),
    addAs: add,
    /** Opens the record for everybody; whoever may not change it reads it. */
    edit,
    dialogs,
    /** Stands in the place of the list; its name for the way there. */
    formTitle: form && (form.kind === 'add' ? 'Add staff' : form.person.name),
    form:
      form &&
      (form.kind === 'add' ? (
        <AddStaffForm
          prefill={form.prefill}
          places={places}
          onBack={close}
          onAdded={person => {
            // The added person is kept before the form closes, because the dialog that follows is
            // drawn from this state and not from the form.
            setAdded(person);
            onAdded?.();
            close();
          }}
        />
      ) : (
        <StaffForm
          staff={form.person}
          canChange={rights.canChange}
          onBack={() => {
            // Leaving without saving ends the edit but reports no change.
            close();
            onEdited?.();
          }}
          onSaved={() => {
            // Saving closes the form first, then reports both the change and the end of the edit.
            close();
            onChanged();
            onEdited?.();
          }}
        />
      )),
  };
}
