/*
 * Turns an order of uncertain shape into display texts for its patient, its first medicine and its
 * prescriber. Each getter accepts an unknown value, tries the fields that may hold the name in a
 * fixed order and returns the first that isn't blank. A fixed placeholder ends each search, so
 * callers get a text to show even for something that is no order.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';

const textOf = (value: unknown): string => asText(value).trim();

/** Some servers join a missing first and last name into a text. */
const personText = (value: unknown): string => {
  // Only a text made up wholly of these words counts as blank: "undefined null" lets the next name
  // be tried, while "null Smith" stays as it is.
  const text = textOf(value);
  return /^(undefined|null)( (undefined|null))?$/.test(text) ? '' : text;
};

const joined = (...names: unknown[]): string => names.map(personText).filter(Boolean).join(' ');

export const firstItemOf = (order: Fields): Fields => {
  // `items` goes before `medications`; an empty list yields nothing, so the other one is used.
  const [first] = [order.items, order.medications]
    .map(list => (Array.isArray(list) ? list[0] : undefined))
    .filter(Boolean);
  // A bare text such as "Ibuprofen" becomes { name: "Ibuprofen" }. Without any item the name is
  // undefined, so callers can read fields without a check.
  return isRecord(first) ? first : { name: first };
};

export function getOrderPatientName(order: unknown): string {
  if (!isRecord(order)) return 'Unknown Patient';
  const patient = isRecord(order.patient) ? order.patient : {};
  const names = [order.patientName, patient.name, patient.fullName].map(personText);
  return names.find(Boolean) || joined(patient.firstName, patient.lastName) || 'Unknown Patient';
}

const medicineText = (value: unknown): string =>
  isRecord(value)
    ? [value.medicationName, value.medicineName, value.name].map(textOf).find(Boolean) || ''
    : textOf(value);

export function getOrderMedicationName(order: unknown): string {
  if (!isRecord(order)) return 'N/A';
  const item = firstItemOf(order);
  const { medication, medicationName, medicineName, drugName } = order;
  const names = [medication, medicationName, medicineName, drugName];
  const ofItem = [item.medicineName, item.medicationName, item.drugName, item.name];
  return [...names, ...ofItem].map(medicineText).find(Boolean) || 'N/A';
}

const prescriberText = (value: unknown): string =>
  isRecord(value)
    ? [value.name, joined(value.firstName, value.lastName), value.email, value.fullName]
        .map(textOf)
        .find(Boolean) || ''
    : textOf(value);

export function getOrderPrescriberName(order: unknown): string {
  if (!isRecord(order)) return 'N/A';
  const { prescribingDoctor, doctorName, prescribedBy, doctor, orderedBy, requestedBy } = order;
  const names = [
    prescribingDoctor,
    order.prescribedByName,
    doctorName,
    prescribedBy,
    doctor,
    order.prescriber,
    orderedBy,
    requestedBy,
  ];
  return names.map(prescriberText).find(Boolean) || 'N/A';
}
