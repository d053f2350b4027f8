/*
 * Holds the fixed choices of the laboratory and the blood bank, and translates between the labels
 * people read and the codes kept for them. Each of three tables, for blood groups, components and
 * crossmatch methods, is written once as label to code. The lists of labels come from its keys,
 * and one converter for each direction is built from it when the module loads, so a new entry in a
 * table reaches the list and both converters together.
 */
import { vocabulary } from '#ui/badges/vocabulary';

/** How soon an order must be done, the most urgent first. */
export const ORDER_PRIORITIES = [
  { value: 'stat', label: 'Stat — within minutes', short: 'Stat (minutes)' },
  { value: 'urgent', label: 'Urgent — within 2–5 hours', short: 'Urgent (2–5 h)' },
  { value: 'routine', label: 'Normal — within 24 hours', short: 'Normal (24 h)' },
] as const;

const groupCodes = {
  'A+': 'A_POS',
  'A-': 'A_NEG',
  'B+': 'B_POS',
  'B-': 'B_NEG',
  'AB+': 'AB_POS',
  'AB-': 'AB_NEG',
  'O+': 'O_POS',
  'O-': 'O_NEG',
};
const componentCodes = {
  'Whole Blood': 'whole_blood',
  'Packed Red Cells': 'packed_red_cells',
  'Fresh Frozen Plasma': 'fresh_frozen_plasma',
  Platelets: 'platelets',
  Cryoprecipitate: 'cryoprecipitate',
};
const crossmatchCodes = {
  'Immediate Spin': 'immediate_spin',
  Gel: 'gel',
  'Computer Crossmatch': 'computer_crossmatch',
};

export const BLOOD_GROUPS = Object.keys(groupCodes);
export const BLOOD_COMPONENTS = Object.keys(componentCodes);
export const CROSSMATCH_METHODS = Object.keys(crossmatchCodes);

/** What a table does not know comes back as it is, so that converting twice does no harm. */
const converter = (table: Record<string, string>) => {
  // A Map finds only the table's own entries, whereas a plain object would also answer to
  // inherited names such as "constructor".
  const known = new Map(Object.entries(table));
  // 'A+' gives 'A_POS', and 'A_POS' passed in again stays 'A_POS'. Null and undefined also come
  // back unchanged, not as text.
  return <T>(value: T): T | string => known.get(String(value)) ?? value;
};
/**
 * Codes must stay unique within a table: if two labels shared one, the later label would win here.
 */
const turned = (table: Record<string, string>) =>
  Object.fromEntries(Object.entries(table).map(([label, code]) => [code, label]));

export const toBloodGroupCode = converter(groupCodes);
export const fromBloodGroupCode = converter(turned(groupCodes));
export const toBloodComponentCode = converter(componentCodes);
export const fromBloodComponentCode = converter(turned(componentCodes));
export const toCrossmatchMethodCode = converter(crossmatchCodes);
export const fromCrossmatchMethodCode = converter(turned(crossmatchCodes));

/** What a laboratory is there for. */
export const LAB_TYPES = [
  { value: 'clinical', label: 'Clinical laboratory' },
  { value: 'diagnostic', label: 'Diagnostic centre' },
  { value: 'pathology', label: 'Pathology laboratory' },
  { value: 'reference', label: 'Reference laboratory' },
  { value: 'research', label: 'Research laboratory' },
  { value: 'blood_bank', label: 'Blood bank' },
];

/** How far a request for blood is. */
export const TRANSFUSION_REQUEST_STATUSES = vocabulary({
  pending: ['Pending'],
  ready: ['Ready'],
  issued: ['Issued', 'info'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  rejected: ['Rejected'],
});
