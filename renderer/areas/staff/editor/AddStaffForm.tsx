import { useState } from 'react';
import { getFacilityType } from '#core/session/sessionStore';
import { useDraft } from '#ui/dialogs/useDraft';
import { generateTemporaryPassword } from '../services/temporaryPassword';
import { EditorFrame } from './EditorFrame';
import { StaffFields } from './StaffFields';
import { type AddedStaff, addStaff } from './saveStaff';
import { checkStaff, missingIn, NEW_STAFF, type StaffForm } from './staffForm';
import type { StaffPlaces } from './useStaffPlaces';

interface AddStaffFormProps {
  /** What whoever leads here knows already: a role, a department. */
  prefill?: Partial<StaffForm>;
  places: StaffPlaces;
  onBack: () => void;
  onAdded: (person: AddedStaff) => void;
}

/** Somebody new, with an account and all that their role needs. */
export function AddStaffForm({ prefill, places, onBack, onAdded }: AddStaffFormProps) {
  const circumstances = { facilityType: getFacilityType() };
  // Where the first answer was lost, a second try is the same request, and its account has this password.
  const [password] = useState(() => generateTemporaryPassword());
  const draft = useDraft<StaffForm, AddedStaff>({
    first: { ...NEW_STAFF, ...prefill },
    check: form => checkStaff(form, circumstances),
    save: form => addStaff(form, password, places.departments.data),
    failed: reason => `Failed to add staff member: ${reason || 'Unknown error'}`,
    done: false,
    onDone: onAdded,
  });
  return (
    <EditorFrame
      title="Add staff"
      draft={draft}
      missing={missingIn(draft.values, circumstances)}
      submit="Add staff member"
      onBack={onBack}
    >
      <StaffFields draft={draft} places={places} />
    </EditorFrame>
  );
}
