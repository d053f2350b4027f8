/*
 * Shows and edits two lists of a theatre case, the implants left in the patient and the specimens
 * taken out. Each list loads its own rows by booking id, and its add button opens a form inside
 * the same card. The forms collect text in a draft, check the required fields and hand the body to
 * operatingTheatresService. An implant can be added, changed or removed. A specimen is only added
 * and then moved one step at a time along its status chain. The lists share no state, so a failed
 * load in one leaves the other usable.
 */
import { Button, Group, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDay, hospitalDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { InlineForm } from '#ui/record/InlineForm';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { ImplantRecord, SpecimenRecord } from '../services/theatreRecords';
import { SideQuestion } from '../shared/Operation';
import { SPECIMEN_STATUS_CHAIN } from '../vocabulary';
import { CasePart } from './CasePart';
import { OtherRecordsNote } from './OtherRecordsNote';

/**
 * The lists load by bookingId, while the forms save under booking._id. Both have to name the same
 * case, or a new row would be stored where this list doesn't look.
 */
interface SectionProps {
  bookingId: string;
  booking: TheatreBooking;
  /**
   * Without it the add buttons and the action columns are left out; the rows themselves stay
   * readable.
   */
  canManage: boolean;
}

/**
 * Three things hang on this object: the start values of a new implant, the type of the form, and
 * the list of names that implantForm copies from a record. A field added here must therefore also
 * exist on ImplantRecord as text, and it needs an input in ImplantForm.
 */
const NO_IMPLANT = {
  implantName: '',
  manufacturer: '',
  lotNumber: '',
  serialNumber: '',
  udi: '',
  expiryDate: '',
  bodySite: '',
};
/**
 * Derived from the empty form, so the type can't drift away from the names that are really copied
 * and sent.
 */
type Implant = typeof NO_IMPLANT;

/**
 * Copies just the names found in NO_IMPLANT, so the id and other facts of the record never get
 * into the form or the body of a change. The expiry date comes after the spread because it has to
 * replace the copied one: a stored "2026-05-31T00:00:00.000Z" becomes "2026-05-31", which is the
 * form the later comparison with today needs. An empty date stays empty.
 */
const implantForm = (implant: ImplantRecord): Implant => ({
  ...(Object.fromEntries(
    Object.keys(NO_IMPLANT).map(name => [name, implant[name as keyof Implant]]),
  ) as Implant),
  expiryDate: implant.expiryDate.slice(0, 10),
});

/** A new one leaves out what is empty; a change says that it was emptied. */
function implantBody(form: Implant, patientId?: string): Record<string, unknown> {
  // Every value is trimmed before the two cases part, so a field of mere spaces counts as empty in
  // both. This calls trim on each value, so the form may hold nothing but strings.
  const fields = Object.entries(form).map(([name, value]) => [name, value.trim()] as const);
  // A missing patientId is the sign of a change. An emptied lot number goes out as lotNumber: null
  // here; left out, it would not tell the service that the old value is gone.
  if (patientId === undefined)
    return Object.fromEntries(fields.map(([name, value]) => [name, value || null]));
  // For a new implant, a form with only name and body site filled gives a body of those two fields
  // plus the patient. An empty patientId is dropped like an empty field, and it still counts as a
  // new entry because it is not undefined.
  return { ...Object.fromEntries(fields.filter(([, value]) => value)), ...(patientId && { patientId }) };
}

/**
 * One form for both jobs: the presence of a known implant decides the start values, the call that
 * saves, and the wording.
 */
function ImplantForm({
  of: known,
  booking,
  onClose,
}: {
  /**
   * Left out for a new implant.
   */
  of?: ImplantRecord;
  booking: TheatreBooking;
  onClose: () => void;
}) {
  // The start values are taken from the row as it was when Edit was pressed. The part called
  // meanwhile is added for a known implant alone, since a new one has no stored state to read
  // again.
  const draft = useDraft({
    first: known ? implantForm(known) : NO_IMPLANT,
    // Name and body site are the two required fields, and spaces don't satisfy them. An expiry
    // date in the past is not among the problems; it only raises the question shown above the
    // fields.
    check: ({ implantName, bodySite }): Problems<Implant> => ({
      ...(!implantName.trim() && { implantName: 'What was implanted?' }),
      ...(!bodySite.trim() && { bodySite: 'Where is it?' }),
    }),
    // The third fact, the patient, is passed for a new implant only. Passing it with a change
    // would switch implantBody to leaving out empty fields, and a cleared field would no longer be
    // sent as null.
    save: form =>
      known
        ? operatingTheatresService.updateImplant(known._id, implantBody(form))
        : operatingTheatresService.recordImplant(booking._id, implantBody(form, booking.patientId)),
    ...(known && {
      meanwhile: {
        // Reads the list of the booking again and picks the same implant out of it, in the same
        // shape as the start values. If the implant has been removed in the meantime, the result
        // is undefined.
        read: async () => {
          const rows = await operatingTheatresService.getImplantsByBooking(booking._id);
          const now = rows.find(({ _id }) => _id === known._id);
          return now && implantForm(now);
        },
      },
    }),
    done: known ? 'Implant updated' : 'Implant recorded',
    failed: known ? 'Failed to update implant' : 'Failed to record implant',
    onDone: onClose,
  });
  // Both sides of the check below are day strings with the year first, so comparing them as text
  // compares them as dates: "2026-05-30" is before "2026-05-31". An implant that expires today
  // raises no question, and an empty date is excluded first because it would sort before every
  // day.
  const { expiryDate } = draft.values;
  return (
    <InlineForm draft={draft} submit={known ? 'Save Changes' : 'Add Implant'} onClose={onClose}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        {known ? 'Edit Implant' : 'Add Implant'}
      </Text>
      <SideQuestion
        of={booking.procedureNameSnapshot}
        text={`${draft.values.implantName} ${draft.values.bodySite}`}
      />
      {expiryDate !== '' && expiryDate < hospitalDay() && (
        <Text size="sm" c="red.7" fw={600} role="status" mb="xs">
          It expired on {formatDay(expiryDate)}. Is the date right?
        </Text>
      )}
      <SimpleGrid cols={4} spacing="sm" mb="sm">
        <TextInput label="Name" withAsterisk {...draft.field('implantName')} />
        <TextInput label="Body Site" withAsterisk placeholder="e.g. Left knee" {...draft.field('bodySite')} />
        <TextInput label="Manufacturer" {...draft.field('manufacturer')} />
        <DateInput label="Expiry Date" max="" {...draft.field('expiryDate')} />
        <TextInput label="Lot #" {...draft.field('lotNumber')} />
        <TextInput label="Serial #" {...draft.field('serialNumber')} />
        <TextInput label="UDI" {...draft.field('udi')} />
      </SimpleGrid>
    </InlineForm>
  );
}

/**
 * The table, the form and the removal of implants. The form sits in the card next to the rows, so
 * the list stays in view during typing.
 */
function Implants({ bookingId, booking, canManage }: SectionProps) {
  // Undefined means no form, 'new' an empty one, and a record the form for that row. The form's
  // key follows this value, so going from a row to a new implant mounts a fresh form instead of
  // carrying the typed text over. The Edit buttons are blocked while any form is open.
  const [editing, setEditing] = useState<ImplantRecord | 'new'>();
  const prompt = usePrompt();
  const implants = useLoaded({
    choice: [bookingId],
    // The signal is handed on to the service, so a load that is no longer wanted can be given up.
    load: signal => operatingTheatresService.getImplantsByBooking(bookingId, signal),
    changes: [PARTS.implants],
  });
  // One action serves all rows, so its busy state blocks every Remove button until the running
  // removal has ended.
  const remove = useAction((implant: ImplantRecord) => operatingTheatresService.deleteImplant(implant._id), {
    done: 'Implant removed',
    failed: 'Failed to remove implant',
    reload: implants,
  });
  // Removal needs a confirmed answer first; without it nothing is sent.
  const askToRemove = async (implant: ImplantRecord) => {
    const yes = await prompt.confirm({
      title: 'Remove implant',
      message: `Remove the implant "${implant.implantName}"? Use this only for an entry made in error.`,
      confirmLabel: 'Remove',
      danger: true,
    });
    // The result isn't awaited, because the action itself carries the messages, the reload and the
    // error that ActionError shows.
    if (yes) void remove.run(implant);
  };
  return (
    <CasePart
      title="Implants"
      count={implants.data?.length}
      from={implants}
      failed="The implants could not be loaded."
      empty="No implants recorded."
      add={canManage && '+ Add Implant'}
      onAdd={() => setEditing('new')}
      note={<ActionError of={remove} />}
      form={
        editing && (
          <ImplantForm
            key={editing === 'new' ? 'new' : editing._id}
            of={editing === 'new' ? undefined : editing}
            booking={booking}
            onClose={() => setEditing(undefined)}
          />
        )
      }
    >
      {rows => (
        <table className="tbd-table">
          <thead>
            <tr>
              {['Name', 'Manufacturer', 'Lot #', 'Serial #', 'UDI', 'Expiry', 'Body Site'].map(title => (
                <th key={title}>{title}</th>
              ))}
              {canManage && <th>Actions</th>}
            </tr>
          </thead>
          <tbody>
            {rows.map(implant => (
              <tr key={implant._id}>
                <td>
                  {implant.implantName || '---'} <SyncPendingBadge item={implant} />
                </td>
                <td>{implant.manufacturer || '---'}</td>
                <td>{implant.lotNumber || '---'}</td>
                <td>{implant.serialNumber || '---'}</td>
                <td>{implant.udi || '---'}</td>
                <td>{formatDay(implant.expiryDate, 'short', '---')}</td>
                <td>{implant.bodySite || '---'}</td>
                {canManage && (
                  <td>
                    <Group gap={4} wrap="nowrap">
                      <Button
                        size="compact-xs"
                        variant="default"
                        title="Edit implant"
                        disabled={editing !== undefined}
                        onClick={() => setEditing(implant)}
                      >
                        Edit
                      </Button>
                      <Button
                        size="compact-xs"
                        variant="subtle"
                        color="red"
                        title="Remove implant"
                        disabled={remove.busy}
                        onClick={() => void askToRemove(implant)}
                      >
                        Remove
                      </Button>
                    </Group>
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </CasePart>
  );
}

/** The next step of a specimen; none at the end of its way, or where nobody knows it. */
function nextSpecimenStatus(status: string): string | undefined {
  // Widened to plain strings, because the status of a stored specimen may be a text that the chain
  // doesn't list.
  const codes: readonly string[] = SPECIMEN_STATUS_CHAIN.codes;
  // An unknown status gives -1. Without the test on the next line, -1 + 1 would point at the first
  // code and offer the start of the chain as the next step. With three codes, the last one is at
  // 2, and codes[3] is undefined, so the end needs no test of its own.
  const at = codes.indexOf(status);
  return at < 0 ? undefined : codes[at + 1];
}

/**
 * Fixes the record type once, so the actions below are checked against SpecimenRecord.
 */
const step = statusActionOf<SpecimenRecord>();
/**
 * Gives one action or none, built anew for each row because label, target status and message
 * depend on where that specimen stands.
 */
const stepsOf = (specimen: SpecimenRecord): StatusAction<SpecimenRecord>[] => {
  const next = nextSpecimenStatus(specimen.status);
  if (!next) return [];
  const label = SPECIMEN_STATUS_CHAIN.label(next);
  return [
    step({
      label,
      warn: false,
      // The target is the one worked out from the row when it was drawn; the id comes from the
      // specimen the action is run on.
      send: ({ _id }) => operatingTheatresService.updateSpecimenStatus(_id, next),
      done: `Specimen marked ${next}`,
      failed: 'Failed to update specimen',
    }),
  ];
};

/**
 * The names are also those of the request, because the form is spread into it unchanged.
 */
const NO_SPECIMEN = { specimenType: '', containerType: '', labelText: '' };

const SPECIMEN_HINT =
  'This is a line of the theatre record. No laboratory waits for the tissue until its examination is ordered in the patient’s own record.';

/**
 * For new specimens only; a recorded one changes through its status actions.
 */
function SpecimenForm({ booking, onClose }: { booking: TheatreBooking; onClose: () => void }) {
  const draft = useDraft({
    first: NO_SPECIMEN,
    // The type is the one required field; container and label may stay empty.
    check: ({ specimenType }): Problems<typeof NO_SPECIMEN> =>
      specimenType.trim() ? {} : { specimenType: 'What was taken?' },
    // Unlike a new implant, the form goes out as it stands, with empty texts included. Just the
    // patient is left out when the booking has none.
    save: form =>
      operatingTheatresService.recordSpecimen(booking._id, {
        ...form,
        ...(booking.patientId && { patientId: booking.patientId }),
      }),
    done: 'Specimen recorded',
    failed: 'Failed to record specimen',
    onDone: onClose,
  });
  return (
    <InlineForm draft={draft} submit="Add Specimen" onClose={onClose}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        Add Specimen
      </Text>
      <OtherRecordsNote booking={booking}>{SPECIMEN_HINT}</OtherRecordsNote>
      <SideQuestion
        of={booking.procedureNameSnapshot}
        text={`${draft.values.specimenType} ${draft.values.labelText}`}
      />
      <SimpleGrid cols={3} spacing="sm" mb="sm">
        <TextInput
          label="Type"
          withAsterisk
          placeholder="e.g. Tissue biopsy"
          {...draft.field('specimenType')}
        />
        <TextInput label="Container" placeholder="e.g. Formalin jar" {...draft.field('containerType')} />
        <TextInput label="Label" {...draft.field('labelText')} />
      </SimpleGrid>
    </InlineForm>
  );
}

/**
 * Built like the implants, but a yes or no is enough for the form, since no row is ever opened for
 * editing.
 */
function Specimens({ bookingId, booking, canManage }: SectionProps) {
  const [adding, setAdding] = useState(false);
  const specimens = useLoaded({
    choice: [bookingId],
    // The same loaded list is given to each row's StatusActions as what to reload after a step.
    load: signal => operatingTheatresService.getSpecimensByBooking(bookingId, signal),
    changes: [PARTS.specimens],
  });
  return (
    <CasePart
      title="Specimens"
      count={specimens.data?.length}
      from={specimens}
      failed="The specimens could not be loaded."
      empty="No specimens recorded."
      add={canManage && '+ Add Specimen'}
      onAdd={() => setAdding(true)}
      form={adding && <SpecimenForm booking={booking} onClose={() => setAdding(false)} />}
    >
      {rows => (
        <table className="tbd-table">
          <thead>
            <tr>
              <th>Type</th>
              <th>Container</th>
              <th>Label</th>
              <th>Status</th>
              {canManage && <th>Action</th>}
            </tr>
          </thead>
          <tbody>
            {rows.map(specimen => (
              <tr key={specimen._id}>
                <td>
                  {specimen.specimenType || '---'} <SyncPendingBadge item={specimen} />
                </td>
                <td>{specimen.containerType || '---'}</td>
                <td>{specimen.labelText || '---'}</td>
                <td>
                  <SPECIMEN_STATUS_CHAIN.Badge of={specimen.status} />
                </td>
                {canManage && (
                  <td>
                    <StatusActions
                      of={specimen}
                      actions={stepsOf(specimen)}
                      about={specimen.specimenType}
                      reload={specimens}
                    />
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </CasePart>
  );
}

/** What was left in the patient, with what tells one device from another, and what was taken out. */
export const ImplantsSpecimensSection = (props: SectionProps) => (
  <>
    <Implants {...props} />
    <Specimens {...props} />
  </>
);
