/*
 * Writes a new register entry, or completes and corrects an existing one, with a witness before
 * every write. The draft holds the form; choosing a drug fills in what its stock tells, and
 * picking a patient fills in name, number and bed. Saving takes one of three ways: create, amend,
 * or correct, where an amendment may come before the correction. Three refs keep late stock
 * answers from overwriting what was typed or belongs to another drug. For a new supply to a
 * patient picked from the search, the medicine is also checked against that patient's record.
 */
import { Alert, Select, SimpleGrid, Textarea, TextInput, Title } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import type { StaffMember } from '#areas/staff/services/staffMember';
import { wordedRoute } from '#core/clinical/medicineFacts';
import { getUserDisplayName, patientNumber } from '#core/display/names';
import { ApiError, inOtherWords } from '#core/http/ApiError';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import { type DateValue, dateOnly, hospitalDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { getParentFacilityId } from '#core/session/sessionStore';
import { useWitness } from '#ui/clinical/WitnessDialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { patientAge } from '#ui/people/patientFacts';
import { allergiesChecked } from '../services/medicineChecks';
import { PHARMACY_CODES } from '../services/pharmacyCodes';
import { pharmacyErrorCode, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { onlyRouteOf } from '../services/routesOfForm';
import { CheckedMedicines } from '../shared/CheckedMedicines';
import { useCheckedMedicines } from '../shared/useCheckedMedicines';
import { ControlledDrugPicker } from './ControlledDrugPicker';
import {
  amendmentOf,
  amountText,
  buildRegisterEntry,
  type ControlledDrug,
  checkRegisterEntry,
  drugLabel,
  ENTERED_MOVEMENTS,
  hasOtherChanges,
  isCorrection,
  isForPatient,
  type RegisterEntryForm,
  type RegisterEntryRow,
  registerEntryOf,
  registerFormOf,
} from './registerRules';
import { needWitness, witnessedBy } from './witnessing';

/** What a medicine brings by itself. */
type OfDrug = Pick<RegisterEntryForm, 'units' | 'dose' | 'route'>;
/**
 * All the fields that choosing a drug may fill; everything else in the form is left alone by that
 * choice.
 */
type FromShelf = OfDrug & Pick<RegisterEntryForm, 'batchNumber' | 'expiryDate' | 'stockLocation'>;

const NO_SHELF = { batchNumber: '', expiryDate: '', stockLocation: '' };

/**
 * Without a drug it gives blanks, so the same call also clears what the former drug brought.
 */
const ofDrug = (drug: ControlledDrug | null): OfDrug => ({
  units: drug?.unit ?? '',
  dose: drug?.strength ?? '',
  route: wordedRoute(onlyRouteOf(drug?.dosageForm ?? '')),
});

/** The batch that is to be used first, as the stock has it. */
async function readShelf(drug: ControlledDrug): Promise<FromShelf> {
  // The search goes by name and may bring other medicines along, so the rows are narrowed by id
  // before a batch is chosen.
  const { rows } = await pharmacyService.getStockInventory({ search: drug.name, limit: 50 });
  // A row without a readable quantity counts as 0 and so does not pass as held.
  const quantityOf = (row: Fields) => asNumber(firstOf(row.remainingQuantity, row.quantity)) ?? 0;
  const own = rows.filter(row => asText(row.medicineId) === drug.id);
  const held = own.filter(row => quantityOf(row) > 0);
  // What has expired still lies there, and nobody gets any of it.
  const usable = held.filter(row => !row.expiryDate || dateOnly(row.expiryDate) >= hospitalDay());
  // Takes the best group that has any rows: batches in stock and not expired, then anything in
  // stock, then any batch of this drug, so that an empty shelf can still give a batch and a
  // location. Within the group the date decides: of 2030-11-01 and 2031-03-01 the first is taken.
  // With no rows at all, first is undefined and the shelf fields come out blank.
  const [first] = ([usable, held].find(rows => rows.length > 0) ?? own).sort((a, b) =>
    (a.expiryDate ?? '~').localeCompare(b.expiryDate ?? '~'),
  );
  return {
    ...ofDrug(drug),
    batchNumber: asText(first?.batchNumber),
    expiryDate: dateOnly(first?.expiryDate as DateValue),
    stockLocation: asText(firstOf(first?.stockLocation, first?.location)),
  };
}

/**
 * An empty search answers with an empty list and sends no request.
 */
const findPatients = async (search: string): Promise<Fields[]> =>
  search ? listOf(await pharmacyService.searchPatients({ search, limit: 8 }), 'patients') : [];

/** Where a patient lies now; what the search does not tell stays as it was typed. */
function patientFieldsOf(patient: Fields): Partial<RegisterEntryForm> {
  // A patient without a current stay gets an empty record, so ward and bed come out blank and are
  // left out of the result.
  const stay = isRecord(patient.activeEncounter) ? patient.activeEncounter : {};
  // A place may come as plain text or as a record; of a record its name is used, or else its
  // number. A ward of { name: 'B2' } and a ward of 'B2' both give "B2".
  const placed = (...values: unknown[]) =>
    asText(firstOf(...values.map(value => (isRecord(value) ? firstOf(value.name, value.number) : value))));
  const [ward, bedNo] = [placed(stay.ward, stay.wardName), placed(stay.bed, stay.bedNumber, stay.bedNo)];
  return {
    patientName: getUserDisplayName(patient) || asText(patient.patientName),
    patientId: patientNumber(patient) || idOf(patient),
    ...(ward && { ward }),
    ...(bedNo && { bedNo }),
  };
}

/**
 * Looks the entry up among up to 500 rows found by the medicine's name and picks it by id;
 * undefined means it was not among them. The row goes through the same two functions as the first
 * form, so the two can be compared field by field.
 */
async function readEntryAgain({ id, raw }: RegisterEntryRow): Promise<RegisterEntryForm | undefined> {
  const search = asText(raw.medicineName);
  const { rows } = await pharmacyService.getControlledLogs({ search, limit: 500 });
  const now = rows.find(row => idOf(row) === id);
  return now && registerFormOf(registerEntryOf(now));
}

interface RegisterEntryDialogProps {
  /** The entry to complete or correct; without one a new one is written. */
  entry?: RegisterEntryRow;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/** Writes into the register of controlled drugs, which a second person witnesses. */
export function RegisterEntryDialog({ entry, reload, onClose }: RegisterEntryDialogProps) {
  const witness = useWitness(pharmacyService.witnessVerify);
  const unclear = useUnclearPayment();
  // What the dialog itself last offered for these fields, as opposed to what somebody typed. It is
  // a ref because changing it needs no new render.
  const taken = useRef<Partial<FromShelf>>({});
  const draft = useDraft<RegisterEntryForm, unknown>({
    first: registerFormOf(entry),
    check: form => checkRegisterEntry(form, entry),
    wrong: entry ? undefined : 'Please fill in all mandatory fields.',
    // All its words are sent: an old form would undo what a colleague has put right, under two signatures.
    meanwhile: entry && { read: () => readEntryAgain(entry) },
    save: async form => {
      // An existing entry shows no drug picker, so its own name serves when the form holds no
      // drug.
      const name = form.drug ? drugLabel(form.drug) : (entry?.name ?? '');
      const what = `${amountText(asNumber(form.quantity) ?? 0, form.units)} of ${name}`;
      const patient = [form.patientName, form.patientId].filter(Boolean).join(' · ');
      // Empty if neither a name nor a number is given, and the sentences for the witness then end
      // without " for".
      const whom = patient && ` for ${patient}`;
      try {
        if (!entry) {
          const second = await needWitness(witness, `${movementWord(form)} of ${what}${whom}`);
          return await pharmacyService.createControlledLog({
            ...buildRegisterEntry(form),
            ...witnessedBy(second),
          });
        }
        // Tells the ways apart. If just the ward was changed, the entry is amended; if just the
        // quantity, it is corrected; if both, it is amended first and then corrected. Saving with
        // nothing changed counts as an amendment.
        const corrects = isCorrection(entry, form);
        // Before the correction, which is made of the entry as it stands; each is witnessed by itself.
        const completes = !corrects || hasOtherChanges(entry, form);
        if (completes) {
          const second = await needWitness(witness, `Complete the entry of ${entry.name}${whom}`);
          const amended = await pharmacyService.updateControlledLog(entry.id, {
            ...amendmentOf(entry, form),
            ...witnessedBy(second),
          });
          // Without a correction the work ends here; otherwise the amendment is already stored
          // when the second witness is asked for.
          if (!corrects) return amended;
        }
        // The extra sentence goes along only after an amendment was saved, because giving up at
        // this point leaves half of the changes stored and the user has to know which half.
        const second = await needWitness(
          witness,
          `Correct the entry to ${what}${whom}`,
          completes
            ? 'The correction was not recorded: a second person has to witness it too. The other changes are saved.'
            : undefined,
        );
        // Carries just quantity, movement and reason; changes to other fields have gone out with
        // the amendment above.
        return await pharmacyService.correctRegisterEntry(entry.id, {
          correctedQuantityDispensed: asNumber(form.quantity),
          correctedMovementType: form.movementType,
          reason: form.reason.trim(),
          ...witnessedBy(second),
        });
      } catch (error) {
        // Has to come before the general wording below, which would otherwise replace this more
        // useful sentence.
        if (pharmacyErrorCode(error) === PHARMACY_CODES.entryFixed)
          throw inOtherWords(
            error,
            'That field cannot be edited on a register entry. Record it as a correction with a reason instead.',
          );
        // Errors that did not come from the server's answer keep their own words and pass through
        // unchanged.
        if (!(error instanceof ApiError)) throw error;
        throw inOtherWords(
          error,
          entry
            ? pharmacyErrorMessage(error, 'Failed to save the record.')
            : `Failed to save record: ${pharmacyErrorMessage(error, 'Unknown error')}`,
        );
      }
    },
    reload,
    done: entry ? 'Register entry saved' : 'Entry recorded in the register',
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  // Worked out anew on each render from the values as they stand, so the notice, the reason field
  // and the button's words come and go while somebody types.
  const corrects = entry !== undefined && isCorrection(entry, values);
  /** The record of whoever was found by name; nobody can check for somebody who was only typed. */
  const [person, setPerson] = useState('');
  // Existing entries are left out: the medicine check further down belongs to new supplies.
  const isSupply = !entry && values.movementType === 'supply';

  /** What came from the shelf for another medicine must not stay; what somebody typed does. */
  const fill = (shelf: FromShelf) => {
    // Read before taken is overwritten below, since it tells which values came from the dialog. If
    // batch "A1" was filled in and still stands, the next drug's batch replaces it; if somebody
    // made it "B7", it stays. A field that was emptied by hand counts as free and is filled again.
    const before = taken.current;
    const free = (Object.keys(shelf) as (keyof FromShelf)[]).filter(
      name => values[name] === '' || values[name] === before[name],
    );
    taken.current = shelf;
    change(Object.fromEntries(free.map(name => [name, shelf[name]])));
  };
  // chooseDrug goes on after a wait, when the fill it started with would still see the old values.
  // Calling through this ref reaches the fill of the last render, and what was typed during the
  // wait is respected.
  const latest = useRef(fill);
  // The id of the drug chosen last. If A is chosen and then B, a late answer for A no longer
  // matches and is dropped.
  const wanted = useRef('');
  // No dependency list, on purpose of running after every render: fill closes over the values and
  // is a new function each time.
  useEffect(() => {
    latest.current = fill;
  });
  const chooseDrug = async (drug: ControlledDrug | null) => {
    change({ drug });
    wanted.current = drug?.id ?? '';
    // At once: until the shelf is read, or if it can't be, the former medicine's batch must not stand here.
    latest.current({ ...NO_SHELF, ...ofDrug(drug) });
    if (!drug) return;
    // A failed read becomes undefined, so the drug stays chosen and the batch fields can be filled
    // in by hand.
    const shelf = await readShelf(drug).catch(() => undefined);
    if (shelf && wanted.current === drug.id) latest.current(shelf);
  };

  // The value stands after the spread so that it wins over the one from field, and every value
  // reaches the input as text.
  const text = (name: keyof RegisterEntryForm, label: string, placeholder?: string) => (
    <TextInput label={label} placeholder={placeholder} {...field(name)} value={String(values[name] ?? '')} />
  );
  return (
    <>
      <FormDialog
        title={entry ? 'Edit register entry' : 'New register entry'}
        sub={entry?.name}
        size={860}
        draft={draft}
        submit={corrects ? 'Record the correction' : entry ? 'Save' : 'Record'}
        onClose={onClose}
      >
        {unclear.hint}
        {!entry && (
          <ControlledDrugPicker value={values.drug} onChange={chooseDrug} error={field('drug').error} />
        )}
        <SimpleGrid cols={{ base: 2, sm: 4 }} mb="md">
          <Select
            label="Movement"
            allowDeselect={false}
            data={ENTERED_MOVEMENTS}
            {...field('movementType')}
          />
          <NumberField label="Quantity" withAsterisk min={0} {...field('quantity')} />
          {text('units', 'Counted in', 'tablet, vial …')}
          {text('batchNumber', 'Batch')}
          <DateInput label="Expiry date" max="" {...field('expiryDate')} />
          {text('stockLocation', 'Location')}
        </SimpleGrid>
        {corrects && (
          <>
            <Alert color="yellow" icon={<IconInfoCircle size={18} />} mb="md">
              This is a correction: the entry of {entry.quantity} stays in the register, and a second one
              takes its place.
            </Alert>
            <Textarea
              label="Reason for the correction"
              withAsterisk
              autosize
              minRows={2}
              mb="md"
              {...field('reason')}
            />
          </>
        )}
        <Title order={4} mb="xs">
          {/* Two people may have one name. */}
          {['Patient', values.patientId].filter(Boolean).join(' · ')}
        </Title>
        <SimpleGrid cols={{ base: 2, sm: 4 }} mb="md">
          <SuggestInput
            label="Patient name"
            withAsterisk={isForPatient(values)}
            value={values.patientName}
            error={field('patientName').error}
            placeholder="Name or number"
            onChange={patientName => {
              // The number belongs to the patient who was picked. Once the name is changed by hand
              // it could be somebody else's, so the number and the record behind the check are
              // both dropped.
              change({ patientName, patientId: '' });
              setPerson('');
            }}
            onPick={patient => {
              // The form gets the patient number if there is one, while the medicine check needs
              // the id of the record; that is why person is kept apart from patientId.
              change(patientFieldsOf(patient));
              setPerson(idOf(patient));
            }}
            search={findPatients}
            itemKey={idOf}
            itemName={patient => getUserDisplayName(patient)}
            itemSub={patient => [patientNumber(patient), patientAge(patient)].filter(Boolean).join(' · ')}
          />
          {text('ward', 'Ward')}
          {text('bedNo', 'Bed')}
          {text('diagnosis', 'Diagnosis')}
          <SuggestInput<StaffMember>
            label="Prescriber"
            withAsterisk={isForPatient(values)}
            value={values.prescribingDoctor}
            error={field('prescribingDoctor').error}
            onChange={prescribingDoctor => change({ prescribingDoctor })}
            onPick={doctor =>
              change({
                prescribingDoctor: doctor.name,
                department: values.department || doctor.department,
              })
            }
            search={async search => {
              // The facility is sent along if one is known. The answer is then narrowed once more
              // to doctors whose name matches what was typed.
              const facilityId = getParentFacilityId();
              const query = { search, limit: 100, ...(facilityId && { facilityId }) };
              return (await doctorsService.getAll(query)).filter(({ name }) => holdsTyped(name, search));
            }}
            itemKey={idOf}
            itemName={doctor => doctor.name}
            itemSub={doctor => doctor.department}
          />
          {text('licenseNo', 'Licence no.')}
          {text('department', 'Department')}
        </SimpleGrid>
        <Title order={4} mb="xs">
          As prescribed
        </Title>
        <SimpleGrid cols={{ base: 2, sm: 4 }} mb="md">
          {text('dose', 'Dose')}
          {text('frequency', 'Frequency')}
          {text('duration', 'Duration')}
          {text('route', 'Route')}
        </SimpleGrid>
        {isSupply && person && values.drug && <SupplyCheck patientId={person} of={values} />}
      </FormDialog>
      {witness.dialog}
    </>
  );
}

/** No prescription was reviewed for it: what speaks against it is said here. It may have been handed out already. */
function SupplyCheck({ patientId, of: form }: { patientId: string; of: RegisterEntryForm }) {
  // Mounted only once a patient was picked and a drug chosen, which is why the drug is taken as
  // present below. The allergies serve twice: for the check itself and for the words that say what
  // was checked.
  const { allergies } = usePatientAllergies({ _id: patientId });
  const { drug, dose, frequency, route } = form;
  // Built from the form on each render, so a changed dose, frequency or route reaches the check as
  // well.
  const medicine = {
    medicationName: drug!.name,
    medicineId: drug!.id,
    strength: drug!.strength,
    form: drug!.dosageForm,
    dosage: dose,
    frequency,
    route,
  };
  const checked = useCheckedMedicines(patientId, [medicine], allergies);
  return <CheckedMedicines of={checked} checkedText={allergiesChecked(allergies)} isGiven />;
}

/**
 * The label of the movement for the witness's sentence; a value that is not among the choices
 * gives the plain word "Movement".
 */
const movementWord = ({ movementType }: RegisterEntryForm): string =>
  ENTERED_MOVEMENTS.find(({ value }) => value === movementType)?.label ?? 'Movement';
