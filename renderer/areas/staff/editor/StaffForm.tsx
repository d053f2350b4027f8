/*
 * Opens one person's record for changing or, without `canChange`, for reading. `open` fetches the
 * record and a nurse's rights and turns them into form values; these become the starting point of
 * the draft in `OpenForm`. On saving, the record is read again through `open`, and `changeStaff`
 * sends what differs from the values it is given as `before`. A picture that could not be stored
 * does not undo the rest: it comes back as a sentence and is shown as a warning.
 */
import { nurseActionsService } from '#areas/nursing/services/nurseActionsService';
import { nurseScopeService } from '#areas/nursing/services/nurseScopeService';
import { getFacilityType } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { PageHeader } from '#ui/page/PageHeader';
import { accountOf, type StaffMember } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { isNurseRole, NURSING_LEVELS } from '../vocabulary';
import { BackToStaff, EditorFrame } from './EditorFrame';
import { LeftByRole, losesWork } from './LeftByRole';
import { StaffFields } from './StaffFields';
import { changeStaff } from './saveStaff';
import {
  checkStaff,
  missingIn,
  NEW_STAFF,
  type StaffForm as StaffFormValues,
  staffFormOf,
} from './staffForm';
import { type StaffPlaces, useStaffPlaces } from './useStaffPlaces';

interface StaffFormProps {
  /** As the screen that leads here knows them; the record is read afresh. */
  staff: StaffMember;
  /** Whoever may not reads the record. */
  canChange: boolean;
  onBack: () => void;
  /** They are changed, here or at the server. */
  onSaved: () => void;
}

/**
 * The record together with the values that the form starts from. The two `hasDefault` flags make
 * `changeStaff` save a nurse's rights even if nobody touched them.
 */
interface Opened {
  person: StaffMember;
  form: StaffFormValues;
  /** Nobody has decided yet what she sees: saving the form does. */
  hasDefaultScope: boolean;
  hasDefaultActions: boolean;
  areRightsMissing: boolean;
}

/** The record as the server holds it now, with what a nurse sees and does. Without them the form leaves both alone. */
async function open(id: string, signal?: AbortSignal): Promise<Opened> {
  // Has to come first: the role and account in it decide whether there are rights to ask for. If
  // it fails, so does the whole opening.
  const person = await staffService.getById(id, signal);
  if (!isNurseRole(person.role) || !person.userId) {
    // Whoever becomes a nurse here begins like a new one.
    const rights = person.userId ? { scope: NEW_STAFF.scope!, actions: NEW_STAFF.actions! } : {};
    // Without an account there is nothing to attach rights to. The form then gets neither scope
    // nor actions, and they count as missing.
    return {
      person,
      form: staffFormOf(person, rights),
      hasDefaultScope: true,
      hasDefaultActions: true,
      areRightsMissing: !person.userId,
    };
  }
  const userId = accountOf(person);
  // Settled, not `Promise.all`: rights that cannot be read must not keep the rest of the record
  // from being opened.
  const [scope, wardIds, actions] = await Promise.allSettled([
    nurseScopeService.get(userId, undefined, signal),
    nurseScopeService.getWards(userId, undefined, signal),
    nurseActionsService.get(userId, undefined, signal),
  ]);
  // Scope and wards count only together. With the scope alone, the form would hold an empty list
  // of wards, and saving could write that over the real one. Actions are judged apart.
  const isScopeKnown = scope.status === 'fulfilled' && wardIds.status === 'fulfilled';
  const own = isScopeKnown ? scope.value : undefined;
  // A scope with `levels` keeps them; one with only a single `level` becomes a list of that one,
  // and one with neither becomes ['assigned']. What could not be read stays undefined, and
  // `changeStaff` skips it.
  return {
    person,
    form: staffFormOf(person, {
      scope: own && {
        levels: own.levels ?? (own.level ? [own.level] : ['assigned']),
        wardIds: isScopeKnown ? wardIds.value : [],
        reason: own.reason ?? '',
        expiresAt: (own.expiresAt ?? '').slice(0, 10),
      },
      actions: actions.status === 'fulfilled' ? actions.value.actions : undefined,
    }),
    hasDefaultScope: own?.isDefault === true,
    hasDefaultActions: actions.status === 'fulfilled' && actions.value.isDefault,
    areRightsMissing: !isScopeKnown || actions.status === 'rejected',
  };
}

/** Changes somebody's record. What colleagues have changed since it was opened is asked about before it is saved. */
export function StaffForm({ staff, canChange, onBack, onSaved }: StaffFormProps) {
  const id = staff._id;
  const places = useStaffPlaces();
  const opened = useLoaded({ choice: [id], load: signal => open(id, signal) });
  // Until the record is there, this header offers the way back; afterwards `EditorFrame` brings
  // its own. The key gives another person a new draft.
  return (
    <>
      {!opened.data && (
        <PageHeader title={titleOf(staff, canChange)} back={<BackToStaff onClick={onBack} />} />
      )}
      <Loaded from={opened} failed="This record could not be loaded.">
        {found => (
          <OpenForm
            key={id}
            opened={found}
            places={places}
            canChange={canChange}
            onBack={onBack}
            onSaved={onSaved}
          />
        )}
      </Loaded>
    </>
  );
}

/**
 * An empty name gives 'Edit Staff member', or 'Staff member' for whoever only reads.
 */
const titleOf = ({ name }: StaffMember, canChange: boolean) =>
  [canChange && 'Edit', name || 'Staff member'].filter(Boolean).join(' ');

interface OpenFormProps extends Omit<StaffFormProps, 'staff'> {
  opened: Opened;
  places: StaffPlaces;
}

/**
 * A component of its own because `useDraft` needs its first values, which exist only after
 * loading.
 */
function OpenForm({ opened, places, canChange, onBack, onSaved }: OpenFormProps) {
  const { person, form: first, hasDefaultScope, hasDefaultActions, areRightsMissing } = opened;
  // Shared by the check and the list of missing entries, so that both judge by the same rules.
  const circumstances = { facilityType: getFacilityType(), before: first };
  const draft = useDraft<StaffFormValues, string | undefined>({
    first,
    check: form => checkStaff(form, circumstances),
    // Without a newer `before`, changes are measured against the values first opened.
    save: (form, before = first) => changeStaff(person, form, before, { hasDefaultScope, hasDefaultActions }),
    meanwhile: {
      read: async () => {
        const now = await open(person._id);
        // Stops only if the person was active when opened: the record of somebody who had already
        // left can still be saved.
        if (person.isActive && !now.person.isActive)
          throw new Error(
            `A colleague has removed ${person.name} from the staff meanwhile. Nothing was saved.`,
          );
        return now.form;
      },
      onlyClashes: true,
      parts: [
        {
          label: 'Working hours',
          fields: ['startTime', 'endTime', 'timing', 'workingDays', 'availability'],
          text: ({ startTime, endTime, workingDays }) => `${startTime}–${endTime}, ${workingDays.join(', ')}`,
        },
        {
          label: 'Nursing level',
          fields: ['nursingLevel'],
          text: ({ nursingLevel }) => NURSING_LEVELS.label(nursingLevel),
        },
        { label: 'What she sees', fields: ['scope'], text: ({ scope }) => scope?.levels?.join(', ') ?? '' },
        { label: 'Picture', fields: ['photo'], text: ({ photo }) => photo?.name ?? '' },
      ],
    },
    done: false,
    failed: reason => `Failed to update staff member: ${reason || 'Unknown error'}`,
    // `problem` is the sentence from `changeStaff` about the picture. The record itself is saved
    // by then, so the success message and `onSaved` come all the same.
    onDone: (problem, waits) => {
      if (waits) Toast.info('Changes saved offline. Will sync when back online.');
      else Toast.success('Staff details updated successfully');
      if (problem) Toast.warning(problem, 8000);
      onSaved();
    },
  });
  return (
    <EditorFrame
      title={titleOf(person, canChange)}
      sub={[person.role, person.employeeId].filter(Boolean).join(' · ')}
      draft={draft}
      missing={missingIn(draft.values, circumstances)}
      submit={canChange ? 'Save changes' : undefined}
      onBack={onBack}
    >
      {losesWork(person.role, draft.values.role) && <LeftByRole person={person} />}
      <StaffFields
        draft={draft}
        places={places}
        person={{ ...person, userId: accountOf(person) }}
        rights={areRightsMissing ? 'failed' : undefined}
        hasDefaultActions={hasDefaultActions}
        readOnly={!canChange}
      />
    </EditorFrame>
  );
}
