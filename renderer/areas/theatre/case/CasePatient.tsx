/*
 * Gathers what the record holds now about the patient of a booking: blood group, weight, fasting,
 * bed, doctor, conditions, critical results and current medicines. Each source is loaded by its
 * own hook from the same patientId, so one that is slow or fails leaves the others readable. The
 * facts that need care pass through told, which keeps "not loaded" apart from "not recorded".
 * Medicines are loaded once and used twice, for the safety check and for the grouped list at the
 * end.
 */
import { useMemo } from 'react';
import { useKitchenStart } from '#areas/catering/shared/kitchen';
import { fastText, useDietOf } from '#areas/catering/shared/PatientFast';
import { conditionNames } from '#areas/patients/services/healthLists';
import { patientService } from '#areas/patients/services/patientService';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { MedicineNotes } from '#areas/patients/shared/medicines/MedicineNotes';
import { useMedicineSafety } from '#areas/patients/shared/medicines/useMedicineSafety';
import { usePiece } from '#areas/patients/shared/record/useRecordPieces';
import { CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { formatWeight } from '#core/display/measures';
import { formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import type { TheatreBooking } from '../services/theatreBooking';
import { useBookingPatient } from '../shared/useBookingPatient';

/** A value that is not known yet, or can't be, is never said to be missing. */
const told = <T,>({ data, error }: LoadedState<T>, text: (data: T) => string) =>
  data === undefined ? (error ? 'Could not be loaded' : '…') : text(data);

/** What an operating team asks about somebody before the first cut, as their record has it now. */
export function CasePatient({ booking }: { booking: TheatreBooking }) {
  const { patientId } = booking;
  const { allergies } = useBookingPatient(booking);
  // usePresentVisit takes an object, and a literal would be a new one on each render. The memo
  // keeps the same object for as long as the patient is the same.
  const row = useMemo(() => ({ _id: patientId }), [patientId]);
  const record = usePatientRecord(patientId);
  const weight = useLatestWeight(patientId);
  const visit = usePresentVisit(patientId, row);
  const criticals = useCriticalResults(patientId);
  const diet = useDietOf(patientId);
  const conditions = usePiece(patientId, patientService.getConditions, ['conditions']);
  // Needed only for its time zone, in which the fasting text is written. Until the settings
  // arrive, the zone is passed as undefined.
  const kitchen = useKitchenStart();
  const medicines = useLoaded({
    choice: [patientId],
    load: signal => medicationOrdersService.getByPatient(patientId, undefined, signal),
    changes: ['medications'],
  });
  // Gets all loaded orders, not just the current ones, and undefined until they are there.
  const safety = useMedicineSafety(patientId, allergies, medicines.data);
  // Fasting is told only for somebody with a bed, and once diet no longer waits. Conditions come
  // from two sources, the loaded list and the text in the record. If they give no name, the
  // record's own state decides, so 'None recorded' appears only when the record has loaded too;
  // before that it reads '…' or 'Could not be loaded'.
  return (
    // Beside the title they move nothing when they come.
    <PageCard title="The patient now" tools={<CriticalResultTags from={criticals} />}>
      <FactList
        facts={[
          ['Blood group', told(record, patient => patient?.bloodGroup || 'Not recorded')],
          [
            'Weight',
            told(weight, newest =>
              newest ? `${formatWeight(newest.kg)} (${formatDay(newest.at, 'short')})` : 'Not measured',
            ),
          ],
          [
            'Fasting',
            visit?.bed &&
              !diet.waiting &&
              told(diet, known => fastText(known, '', kitchen.data?.settings.timeZone)),
          ],
          ['Ward, bed', [visit?.ward, visit?.bed].filter(Boolean).join(', ')],
          ['Responsible doctor', visit?.doctor],
          [
            'Chronic conditions',
            told(
              conditions,
              records =>
                conditionNames(records, record.data?.chronicConditions ?? '').join(', ') ||
                told(record, () => 'None recorded'),
            ),
            true,
          ],
        ]}
      />
      <h3 className="tbd-sub">Current medicines</h3>
      <Loaded from={medicines} failed="The medicines could not be loaded." empty="No medicines prescribed">
        {orders => {
          // Orders that read the same share one line. Two orders with the text "A 5 mg" and one
          // with "B" give two entries, the first holding both orders, so the notes under it can
          // cover both. A Map keeps the order in which the texts first appeared.
          const current = new Map<string, MedicationOrder[]>();
          // The arrow passes on the order alone; handing the function straight to filter would
          // also give it the index as a second argument.
          for (const order of orders.filter(each => isCurrentMedicine(each))) {
            const text = medicineText(medicineFactsOf(order));
            // Every entry is created with at least one order, which is why the list below may take
            // own[0] without a check.
            current.set(text, [...(current.get(text) ?? []), order]);
          }
          // Reached when orders exist but none of them is current, which is worded differently
          // from a patient with no orders.
          if (current.size === 0) return 'No current medicines';
          return (
            <ul className="tbd-medicines">
              {[...current].map(([text, own]) => (
                <li key={text}>
                  <MedicineLine of={medicineFactsOf(own[0]!)} />
                  <MedicineNotes orders={own} safety={safety} />
                </li>
              ))}
            </ul>
          );
        }}
      </Loaded>
    </PageCard>
  );
}
