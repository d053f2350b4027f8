import { useEffect, useRef, useState } from 'react';
import type { Patient } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import {
  type FormularyEntry,
  getFormularyContext,
  getFormularyStanding,
  refreshFormularyContext,
} from '#areas/pharmacy/services/facilityFormularyCache';
import { getFormularyGate } from '#areas/pharmacy/services/formularyGate';
import type { MedicineSuggestion, SimilarMedicine } from '#areas/pharmacy/services/medicationOrdersService';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import { lookupLinkedMedicinePrice } from '#areas/pharmacy/services/prescriptionPricing';
import { onlyRouteOf } from '#areas/pharmacy/services/routesOfForm';
import { useKidneys } from '#areas/pharmacy/services/useDosedPatient';
import type { AllergyState } from '#core/clinical/allergyState';
import { GROWN_UP, isDosedByWeight } from '#core/clinical/doseLimits';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { listen } from '#core/events/windowEvents';
import { asText, idOf } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { patientName } from '#ui/people/patientFacts';
import type { MedicationFavorite } from '../services/medicationFavorites';
import type { OrderPatient } from '../shared/orderTypes';
import { suggestionToDraft } from './assist/medicineSuggestions';
import { alternativeToDraft } from './assist/stockStatus';
import { usableWeight, useAdultWeight, useChildWeight } from './childWeight';
import { doseWarnings, newKidneyDangers, unitsFor } from './doseWarnings';
import type { KeptPrescription } from './keptPrescription';
import { orderedInWords, orderedMeanwhile, otherOrders, useTakenMedicines } from './otherOrders';
import { lacksReason, leaveUnsigned, PrescribingMemory, withdrawUnsigned } from './prescribeAndSign';
import {
  checkDraft,
  collectPrescriptions,
  emptyDraft,
  isStarted,
  type PrescriptionDraft,
  type PrescriptionLine,
  quantityUnitOf,
} from './prescriptionDraft';
import { newAllergiesTo, useMedicineChecks } from './useMedicineChecks';
import { useVocabularies } from './useVocabularies';

/** A medicine is named by these; with another one nothing else of the line holds. */
type Medicine = Pick<PrescriptionDraft, 'drug' | 'medicineId'> & Partial<PrescriptionDraft>;

/** Identifiers of an offline catalogue mean nothing to the pharmacy. */
const realId = (id: string | null | undefined) => (id && !id.startsWith('med-') ? id : null);

/** With the formulary's word of now, whatever it said when the medicine was picked. */
async function withStanding(line: PrescriptionLine): Promise<PrescriptionLine> {
  const { name, strength } = splitDrugStrength(line.data.drug);
  const { standing, hasFormulary, isUnknown } = await getFormularyStanding(name, strength, line.data);
  // What was known when it was picked still holds: a restricted medicine must not pass for a free one.
  if (isUnknown) return line;
  return { ...line, data: { ...line.data, rxFormulary: standing, hasFormulary } };
}

const isInpatient = ({ visit }: Patient) => visit.type.toUpperCase() === 'IPD';

const tellLeft = (medicines: readonly string[]) => {
  if (medicines.length === 0) return;
  const names = medicines.join(', ');
  Toast.error(`Ordered, not signed, and still with the pharmacy: ${names}. Stop it on the Orders page.`);
};

/** An order without a signature must not stay with the pharmacy: it goes with the form, however that is left. */
function useWithdrawal(memory: PrescribingMemory): void {
  const form = useRef({ isShown: false, isKept: false }).current;
  useEffect(() => {
    form.isShown = true;
    // Whoever signs in again finds form and orders as they were.
    const stop = listen('velto:session-expired', () => {
      form.isKept = true;
    });
    return () => {
      form.isShown = false;
      setTimeout(() => {
        stop();
        if (!form.isShown && !form.isKept) void leaveUnsigned(memory).then(tellLeft);
      });
    };
  }, [form, memory]);
}

/** The medicine that is being written, and those that stand on the prescription. */
export function usePrescriptions(
  patient: OrderPatient,
  allergies: AllergyState,
  first: KeptPrescription = { medicines: [] },
  weighedNow?: number,
) {
  const patientId = idOf(patient);
  const weight = useChildWeight(patient, weighedNow);
  const adultKg = useAdultWeight(patient, weighedNow);
  const vocabularies = useVocabularies();
  const { confirm } = usePrompt();
  const [draft, setDraft] = useState(() => first.form ?? emptyDraft());
  const [queue, setQueue] = useState(first.medicines);
  const [editing, setEditing] = useState<string>();
  const [wasTried, setWasTried] = useState(false);
  const [, setContext] = useState(getFormularyContext);
  const memory = useRef(first.ordered ?? new PrescribingMemory()).current;
  useWithdrawal(memory);
  const picks = useRef(0);
  const beside = queue.filter(({ id }) => id !== editing).map(({ data }) => data);
  const checks = useMedicineChecks(patientId, draft, allergies, beside);
  const { isChecked } = checks;
  const ageDays = ageDaysOf(patient);
  // Who is under 18 and needs no dose by weight weighs this at least: adults' limits hold, and those by weight too.
  const isGrownUp = weight === undefined && isDosedByWeight({ ageDays });
  const kidneys = useKidneys(patientId).data;
  const dosed = {
    ageDays,
    weightKg: isGrownUp ? GROWN_UP.kg : (adultKg ?? usableWeight(weight)),
    eGFR: kidneys?.eGFR,
    doubtfulEGFR: kidneys?.doubtful,
  };
  // Orders that an earlier attempt made of these very lines are no others.
  const own = new Set([...memory.values()].map(({ orderId }) => orderId));
  const taken = useTakenMedicines(patientId);
  /** The orders that whoever writes here has been told of. */
  const told = useRef<Set<string>>(undefined);
  if (taken && !taken.isMissing) told.current ??= new Set(taken.orders.map(({ _id }) => _id));
  /** They know that nobody could look for orders of others. */
  const wasUnread = useRef(false);
  const record = usePatientRecord(patientId).data;
  /** Whether they lay in a ward when this was begun, and whoever writes here has not heard that they left it. */
  const isOfWard = useRef<boolean>(undefined);
  if (record) isOfWard.current ??= isInpatient(record);
  const others = otherOrders(
    taken?.orders.filter(({ _id }) => !own.has(_id)),
    beside,
  );
  // An allergy that was found holds until the server has looked again: it may be out of reach by now.
  const heard = isChecked
    ? []
    : draft.warnings.filter(
        ({ kind, message }) =>
          kind === 'allergy' && !checks.warnings.some(warning => warning.message === message),
      );
  const warnings = [...heard, ...checks.warnings, ...doseWarnings(draft, dosed, weight?.question, others)];
  const whole: PrescriptionDraft = { ...draft, warnings, isChecked };
  const gate = getFormularyGate(draft.rxFormulary, draft.hasFormulary, getFormularyContext());
  const problems = checkDraft(whole, gate);

  useEffect(() => {
    void refreshFormularyContext().then(setContext);
  }, []);

  const change = (changes: Partial<PrescriptionDraft>) => setDraft(before => ({ ...before, ...changes }));
  const clear = () => {
    picks.current += 1;
    setDraft(emptyDraft());
    setEditing(undefined);
    setWasTried(false);
  };

  /** What belongs to the medicine before this one goes: a dose above all. */
  const choose = (medicine: Medicine) => {
    const pick = ++picks.current;
    const isLatest = () => pick === picks.current;
    const { startDate, fhirPriority, isPriorityChosen } = draft;
    setWasTried(false);
    setDraft({
      ...emptyDraft(),
      startDate,
      ...(isPriorityChosen && { fhirPriority, isPriorityChosen }),
      quantityUnit: quantityUnitOf(medicine.dosageForm ?? '', medicine),
      ...medicine,
      ...(medicine.frequency === 'stat' && !isPriorityChosen && { fhirPriority: 'stat' }),
      medicineId: realId(medicine.medicineId),
      unitPrice: medicine.unitPrice ?? undefined,
    });
    if (medicine.rxFormulary === undefined) {
      const { name, strength } = splitDrugStrength(medicine.drug);
      void getFormularyStanding(name, strength, medicine).then(({ standing, hasFormulary }) => {
        if (isLatest()) change({ rxFormulary: standing, hasFormulary });
      });
    }
    if (typeof medicine.unitPrice !== 'number')
      void lookupLinkedMedicinePrice(medicine.drug, medicine.medicineId).then(unitPrice => {
        if (isLatest()) change({ unitPrice });
      });
  };

  const pick = (entry: FormularyEntry) => {
    const dosageForm = entry.dosageForm ?? '';
    const drug = entry.strength ? `${entry.name} (${entry.strength})` : entry.name;
    const [unit = ''] = unitsFor({ drug, brand: entry.brandName ?? '', dosageForm });
    choose({
      drug,
      brand: entry.brandName ?? '',
      dosageForm,
      drugClass: entry.drugClass ?? '',
      medicineId: entry.id,
      route: onlyRouteOf(dosageForm),
      // A vial of 1 g holds many doses of a small child, and "0.16 g" is misread.
      doseUnit: entry.dosageUnit ?? (unit === 'g' && weight ? 'mg' : unit),
      quantityUnit: quantityUnitOf(dosageForm),
      unitPrice: entry.unitPrice,
      hasFormulary: true,
      rxFormulary: entry,
    });
  };

  const adding = useAction(
    async () => {
      setWasTried(true);
      const pick = picks.current;
      // While the formulary is asked, the next medicine may be in the form already.
      const isStillThere = () => pick === picks.current;
      const line = await withStanding({ id: editing ?? String(Date.now()), data: whole });
      const { rxFormulary, hasFormulary } = line.data;
      if (isStillThere()) change({ rxFormulary, hasFormulary });
      const gateNow = getFormularyGate(rxFormulary, hasFormulary, getFormularyContext());
      const [problem] = Object.values(checkDraft(line.data, gateNow));
      if (problem) {
        if (!isStillThere()) Toast.error(`${line.data.drug} was not added: ${problem}`);
        return;
      }
      setQueue(lines =>
        lines.some(({ id }) => id === line.id)
          ? lines.map(each => (each.id === line.id ? line : each))
          : [...lines, line],
      );
      if (isStillThere()) clear();
      else setEditing(now => (now === line.id ? undefined : now));
    },
    { done: false },
  );

  /** Taking up another medicine must not lose one that was written, or that stands on the prescription. */
  const instead = (next: () => void, { isChoice = true } = {}) => {
    const edited = queue.find(({ id }) => id === editing)?.data;
    // What still lacks something, or speaks against an allergy, is given up for another one knowingly.
    const isWritten = Object.keys(problems).length === 0 && draft !== edited;
    if (adding.busy || !(isWritten || (edited && isChoice))) return next();
    const question =
      edited && isChoice
        ? {
            title: `Put another medicine in the place of ${edited.drug}?`,
            message: 'To have both on the prescription, finish this line first.',
            confirmLabel: 'Replace it',
            cancelLabel: 'Keep it',
          }
        : {
            title: `Leave ${draft.drug || 'this medicine'}?`,
            message: `What is written in the form is not on the prescription yet. "${edited ? 'Update Rx' : 'Add In Rx'}" puts it there.`,
            confirmLabel: 'Leave it out',
            cancelLabel: 'Go back to it',
          };
    void confirm(question).then(isSure => isSure && next());
  };

  return {
    ...vocabularies,
    patientId,
    allergies,
    /** Only of children. */
    weight,
    /** What the patient has already. */
    taken,
    /** Whom doses are compared for. */
    dosed,
    person: { ageDays: dosed.ageDays, sex: patient.gender },
    draft: whole,
    checking: checks.checking,
    gate,
    /** Said only after somebody tried to go on: an empty form is no mistake. */
    problems: wasTried ? problems : {},
    /** An empty form beside a written prescription is no mistake. */
    showProblems: () => setWasTried(isStarted(draft) || queue.length === 0),
    isWhole: Object.keys(problems).length === 0,
    isStarted: isStarted(draft),
    editing,
    change,
    clear,
    pick: (entry: FormularyEntry) => instead(() => pick(entry)),
    renew: choose,
    /** A medicine that is on no list, as it was typed. */
    write: (drug: string) => instead(() => choose({ drug, medicineId: null })),
    suggest: (suggestion: MedicineSuggestion) => {
      const codes = vocabularies.frequencies.map(({ value }) => value);
      const isOutdated =
        suggestion.doseBasis === 'per-kg' && weight && (weight.isUnsaved || !usableWeight(weight));
      // The server reckons with the last weight that was saved.
      instead(() => choose({ ...suggestionToDraft(suggestion, codes), ...(isOutdated && { dose: '' }) }));
    },
    takeFavorite: ({ medicationName = '', medicineId, ...usual }: MedicationFavorite) =>
      instead(() =>
        choose({
          drug: medicationName,
          medicineId: medicineId ?? null,
          dose: usual.dosage ?? '',
          doseUnit: usual.dosageUnit ?? '',
          frequency: usual.frequency ?? '',
          route: usual.route ?? '',
          duration: asText(usual.duration),
          instructions: usual.instructions ?? '',
        }),
      ),
    swap: (other: SimilarMedicine) => {
      choose({
        ...alternativeToDraft(other),
        dosageForm: draft.dosageForm,
        route: draft.route,
        frequency: draft.frequency,
      });
    },
    add: () => void adding.run(),
    adding: adding.busy,
    queue,
    edit: (line: PrescriptionLine) =>
      instead(
        () => {
          picks.current += 1;
          setDraft(line.data);
          setEditing(line.id);
          setWasTried(false);
        },
        { isChoice: false },
      ),
    remove: (id: string) => {
      setQueue(lines => lines.filter(line => line.id !== id));
      if (id === editing) clear();
      // Its order may have been made already, by an attempt that got no further.
      void withdrawUnsigned(
        memory,
        queue.filter(line => line.id !== id).map(line => line.id),
      ).catch(() => {});
    },
    /** Those that have been signed leave the screen. */
    drop: (ids: readonly string[]) => {
      // What is done leaves an empty form, which is no mistake.
      setWasTried(false);
      setQueue(lines => lines.filter(({ id }) => !ids.includes(id)));
      if (ids.includes('form')) clear();
    },
    collect: () => collectPrescriptions(queue, whole, gate),
    /** As formulary, allergies and kidneys stand now, which may ask for a reason that they didn't ask for before. */
    linesOfNow: async (items: readonly PrescriptionLine[]): Promise<PrescriptionLine[]> => {
      if (items.length === 0) return [];
      const heard = await Promise.all(
        items.map(async ({ data }) => [
          ...(await newAllergiesTo(patientId, data, allergies)),
          ...newKidneyDangers(data, dosed),
        ]),
      );
      const at = heard.findIndex(found => found.length > 0);
      const against = items[at];
      if (against) {
        setQueue(queued =>
          queued.map(line => {
            const found = heard[items.findIndex(({ id }) => id === line.id)] ?? [];
            if (found.length === 0) return line;
            const warnings = [...found, ...line.data.warnings];
            return { ...line, data: { ...line.data, warnings, overrideReason: '' } };
          }),
        );
        if (against.id === 'form') {
          change({ overrideReason: '' });
          void checks.checkAgain();
        }
        throw new Error(
          `${against.data.drug}: ${heard[at]![0]!.message} This was recorded after the medicine was written. Remove it, or edit it to say why it is given anyway.`,
        );
      }
      // A nurse may have discharged them while this was written.
      const now = isOfWard.current
        ? await patientService.getById(patientId).catch(() => undefined)
        : undefined;
      if (now && !isInpatient(now)) {
        isOfWard.current = false;
        throw new Error(
          `${patientName(now)} has left the ward meanwhile: no nurse there will give this. Save again if it is meant for home.`,
        );
      }
      // Two who see the same patient would each order it.
      if (told.current) {
        const known = new Set([...told.current, ...[...memory.values()].map(({ orderId }) => orderId ?? '')]);
        const drugs = items.map(({ data }) => data.drug);
        const others = await orderedMeanwhile(patientId, known, drugs);
        wasUnread.current = !others && !wasUnread.current;
        if (wasUnread.current)
          throw new Error(
            'What colleagues have ordered meanwhile could not be loaded: it may be the same. Save again to order it all the same.',
          );
        for (const { _id } of others ?? []) told.current.add(_id);
        if (others?.length)
          throw new Error(
            `${others.map(orderedInWords).join('; ')}. Remove yours, or save again if both are meant.`,
          );
      }
      const lines = await Promise.all(items.map(withStanding));
      const open = lines.find(lacksReason);
      if (!open) return lines;
      const { drug, rxFormulary, hasFormulary } = open.data;
      if (open.id === 'form') change({ rxFormulary, hasFormulary });
      else setQueue(lines);
      throw new Error(
        `${drug} needs a reason for the pharmacy approval request — edit it in the Medications section.`,
      );
    },
    memory,
    /** All of it, to be kept. */
    kept: { medicines: queue, ...(isStarted(draft) && { form: draft }), ordered: memory } as KeptPrescription,
  };
}

export type Prescriptions = ReturnType<typeof usePrescriptions>;
