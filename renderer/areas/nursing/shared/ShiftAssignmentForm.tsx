/*
 * Gives a nurse beds in one ward for one shift, or changes the beds she already covers. The draft
 * holds the form; its ward decides which beds are loaded. On saving, isOfCover chooses between
 * changing the existing cover and adding an assignment, and after that the nurse is sent a
 * notification. The same test decides whether a past shift is accepted and whether the note about
 * keeping her beds is shown.
 */
import { MultiSelect, Select, Text } from '@mantine/core';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { userIdOfStaff } from '#areas/staff/services/staffService';
import { changeWardCover, type WardCover } from '#areas/staff/services/workAtHand';
import { SHIFT_OPTIONS } from '#areas/tasks/vocabulary';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { notificationsService } from '#ui/messaging/services/notificationsService';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { getCurrentShift, isShiftOver, type ShiftType } from '../services/shifts';
import { staffName } from '../services/staffCover';

export interface ShiftAssignmentFormProps {
  /** The nurse's staff record. */
  staff: StaffMember;
  /** What she covers already, to be changed. */
  cover?: WardCover;
  onClose: () => void;
  /**
   * Called after a successful save, just before onClose.
   */
  onSave?: () => void;
}

interface Form {
  /**
   * Empty while no ward is chosen; the select gets null instead.
   */
  wardId: string;
  bedIds: string[];
  shiftDate: string;
  shiftType: ShiftType;
}

/**
 * One cover can consist of several assignments: beds [a, b] and [c] become a, b, c in a single
 * field.
 */
const bedsOf = ({ assignments }: WardCover) => assignments.flatMap(each => each.bedIds);
/** Another ward or shift is one more assignment. */
const isOfCover = (cover: WardCover | undefined, form: Form): cover is WardCover =>
  cover?.wardId === form.wardId && cover.shiftDate === form.shiftDate && cover.shiftType === form.shiftType;

const MISSING = 'Please select a ward and at least one bed';

/** Gives a nurse beds for a shift, and tells her. */
export function ShiftAssignmentForm({ staff, cover, onClose, onSave }: ShiftAssignmentFormProps) {
  const wards = useLoaded({ load: signal => bedManagementService.getWards(undefined, signal) });
  // A new assignment starts with the date and type of the current shift and no ward.
  const draft = useDraft({
    first: (cover
      ? {
          wardId: cover.wardId,
          bedIds: bedsOf(cover),
          shiftDate: cover.shiftDate,
          shiftType: cover.shiftType,
        }
      : { wardId: '', bedIds: [], ...getCurrentShift() }) as Form,
    // Missing beds are reported only once there is a ward, so the shared text does not appear
    // twice. A shift that is over is refused for a new assignment, but the beds of a cover from
    // that same shift can still be corrected.
    check: form => ({
      ...(!form.wardId && { wardId: MISSING }),
      ...(form.wardId && form.bedIds.length === 0 && { bedIds: MISSING }),
      ...(isShiftOver(form) && !isOfCover(cover, form) && { shiftDate: 'This shift is over.' }),
    }),
    save: async form => {
      // The beds to name in the message. Changing a cover returns its own list, which replaces the
      // one in the form.
      let held = form.bedIds;
      // If the ward, date or type differs from the cover, the other branch adds an assignment and
      // leaves the old cover as it is.
      if (isOfCover(cover, form)) held = await changeWardCover(cover, form.bedIds);
      else await nurseWardAssignmentService.assignShift({ nurseId: idOf(staff), ...form });
      const ward = wards.data?.find(each => each.id === form.wardId)?.name ?? 'Ward';
      // beds is declared below the draft, which works because saving happens after the render. A
      // bed that is not in the loaded list is named by its id.
      const numbers = held.map(id => beds.data?.find(bed => bed.id === id)?.bedNumber ?? id);
      // The assignment uses the id of the staff record, the message that of the user account.
      // Without an account no message is sent and the save still counts.
      const recipientUserId = userIdOfStaff(staff);
      // She has her beds, whether the message reaches her or not.
      if (recipientUserId)
        await notificationsService
          .create({
            recipientUserId,
            title: 'New Shift Assignment',
            message: `You have been assigned to ${ward}\nBeds: ${numbers.join(', ')}\nShift: ${form.shiftType}, ${formatDay(form.shiftDate)}`,
            type: 'alert',
          })
          .catch(() => {});
    },
    done: cover ? 'Assignment saved' : 'Shift assigned successfully',
    failed: 'Failed to assign shift',
    onDone: () => {
      onSave?.();
      onClose();
    },
  });
  const { values, change, field } = draft;
  // Stands after the draft because it needs the chosen ward; without one there is nothing to load.
  const beds = useLoaded({
    choice: [values.wardId],
    when: values.wardId !== '',
    load: signal => bedManagementService.getBedTiles(values.wardId, undefined, signal),
  });
  // Choosing another ward empties the beds in the same change, otherwise bed ids of the old ward
  // would be saved under the new one.
  return (
    <FormDialog
      title={cover ? 'Edit assignment' : 'Assign shift'}
      sub={staffName(staff)}
      draft={draft}
      submit={cover ? 'Save assignment' : 'Assign shift'}
      onClose={onClose}
    >
      <Select
        label="Ward"
        withAsterisk
        mb="sm"
        data={(wards.data ?? []).map(ward => ({ value: ward.id, label: ward.name }))}
        value={values.wardId || null}
        error={field('wardId').error}
        onChange={wardId => change({ wardId: wardId ?? '', bedIds: [] })}
      />
      <MultiSelect
        label="Beds"
        withAsterisk
        searchable
        mb="sm"
        disabled={!beds.data}
        data={(beds.data ?? []).map(bed => ({ value: bed.id, label: bed.bedNumber }))}
        value={values.bedIds}
        onChange={bedIds => change({ bedIds })}
      />
      <DateInput label="Shift date" max="" withAsterisk mb="sm" {...field('shiftDate')} />
      <Select
        label="Shift"
        allowDeselect={false}
        data={SHIFT_OPTIONS}
        value={values.shiftType}
        onChange={shiftType => change({ shiftType: shiftType as ShiftType })}
      />
      {cover && !isOfCover(cover, values) && (
        <Text size="sm" mt="sm" role="status">
          She keeps the beds that she has now; these come on top. To take those away, end her shift.
        </Text>
      )}
    </FormDialog>
  );
}
