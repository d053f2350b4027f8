/*
 * Brings the many codes and names of departments down to one set of keys, and gives those keys
 * their labels. Two lists of other names are turned round once, at loading, into tables from name
 * to key. normalizeReportDepartment asks them from the strictest match to the loosest, and
 * reportDepartmentLabel can also make a label for a key that no table knows.
 */
import { asText } from '#core/kit/answers';

/** The kinds of departments that have reports; a short name finds the first that begins like it. */
export const REPORT_DEPARTMENTS: Readonly<Record<string, { label: string; colour: string }>> = {
  emergency: { label: 'Emergency', colour: '#EF4444' },
  icu: { label: 'ICU', colour: '#DC2626' },
  laboratory: { label: 'Laboratory', colour: '#8B5CF6' },
  pharmacy: { label: 'Pharmacy', colour: '#10B981' },
  radiology: { label: 'Radiology', colour: '#6366F1' },
  blood_bank: { label: 'Blood Bank', colour: '#BE123C' },
  surgery: { label: 'Surgery', colour: '#0891B2' },
  paediatrics: { label: 'Paediatrics', colour: '#F59E0B' },
  maternity: { label: 'Maternity', colour: '#EC4899' },
  neonatal: { label: 'Neonatal', colour: '#F472B6' },
  physiotherapy: { label: 'Physiotherapy', colour: '#14B8A6' },
  dental: { label: 'Dental', colour: '#64748B' },
  ophthalmology: { label: 'Ophthalmology', colour: '#7C3AED' },
  ent: { label: 'ENT', colour: '#0EA5E9' },
  mental_health: { label: 'Mental Health', colour: '#A855F7' },
  oncology: { label: 'Oncology', colour: '#E11D48' },
  hiv: { label: 'HIV/ART', colour: '#D946EF' },
  sti: { label: 'STI', colour: '#F97316' },
  general_ncd: { label: 'General / NCD', colour: '#059669' },
  social_work: { label: 'Social Work', colour: '#78716C' },
  infectious_disease: { label: 'Infectious Disease', colour: '#B45309' },
  tb_leprosy: { label: 'TB & Leprosy', colour: '#92400E' },
  histopathology: { label: 'Histopathology', colour: '#475569' },
};

/**
 * Turns each list round: `{ sti: ['STI', 'STD'] }` becomes `{ STI: 'sti', STD: 'sti' }`. A name
 * listed under two keys would silently belong to the later one.
 */
const keyed = (names: Readonly<Record<string, readonly string[]>>): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(names).flatMap(([key, all]) => all.map(name => [name, key])));

/**
 * A code cannot contain a space, as the text is split there; words within a code are joined by
 * underscores, which is also how the lookup writes them.
 */
const codes = (text: string) => text.split(' ');

/** Under which codes facilities keep them. */
export const REPORT_DEPARTMENT_ALIASES = keyed({
  emergency: codes('EMERGENCY ED AE ER'),
  icu: codes('ICU INTENSIVE_CARE'),
  laboratory: codes('LABORATORY LAB PATHOLOGY'),
  pharmacy: codes('PHARMACY DISPENSARY'),
  radiology: codes('RADIOLOGY IMAGING XRAY'),
  blood_bank: codes('BLOOD_BANK BLOOD'),
  surgery: codes('SURGERY SURGICAL THEATRE OT GENERAL_SURGERY'),
  paediatrics: codes('PAEDIATRICS PEDIATRICS PAEDS PED PEDS'),
  maternity: codes('MATERNITY OBSTETRICS OBGYN OBS'),
  neonatal: codes('NEONATAL NEONATOLOGY NICU NURSERY'),
  physiotherapy: codes('PHYSIOTHERAPY PHYSIO REHAB'),
  dental: codes('DENTAL DENTISTRY'),
  ophthalmology: codes('OPHTHALMOLOGY EYE'),
  ent: codes('ENT OTOLARYNGOLOGY'),
  mental_health: codes('MENTAL_HEALTH PSYCHIATRY PSYCH PSYCHOLOGY'),
  oncology: codes('ONCOLOGY CANCER'),
  hiv: codes('HIV ART HIV_ART HIV_CARE'),
  sti: codes('STI STD'),
  general_ncd: codes('GENERAL_NCD NCD GENERAL MEDICAL GENERAL_MEDICINE GEN_MED IM INTERNAL_MEDICINE'),
  social_work: codes('SOCIAL_WORK MSW'),
  infectious_disease: codes('INFECTIOUS_DISEASE ID'),
  tb_leprosy: codes('TB_LEPROSY TB LEPROSY'),
  histopathology: codes('HISTOPATHOLOGY HISTO'),
});

/**
 * Looked up by the whole name in small letters with its spaces kept, so entries must be written
 * that way. "Eye Clinic" is found here, as EYE_CLINIC is no code.
 */
export const REPORT_DEPARTMENT_PHRASES = keyed({
  emergency: ['accident & emergency', 'a&e', 'accident and emergency'],
  icu: ['intensive care', 'critical care'],
  blood_bank: ['blood bank', 'transfusion'],
  surgery: ['operating theatre', 'operating room'],
  maternity: [
    'obs & gynae',
    'obstetrics & gynaecology',
    'obstetrics & gynecology',
    'obstetrics and gynecology',
    'labour ward',
  ],
  neonatal: ['special care nursery'],
  ophthalmology: ['eye clinic', 'eye department'],
  ent: ['ear nose throat'],
  mental_health: ['psychiatry department'],
  hiv: ['hiv/art', 'hiv clinic'],
  sti: ['sti clinic'],
  social_work: ['social work'],
  tb_leprosy: ['tb & leprosy', 'tb/leprosy'],
});

/**
 * Names come from outside, and a plain lookup of a word like "constructor" would find what every
 * object inherits instead of a key.
 */
const own = (table: Readonly<Record<string, string>>, name: string) =>
  Object.hasOwn(table, name) ? table[name] : undefined;

/** The kind of a department by its code or name; what nobody knows comes back in small letters. */
export function normalizeReportDepartment(name: unknown): string {
  const given = asText(name).trim();
  // Each key begins with an empty text, so without this return a blank name would pass the search
  // by beginnings below as 'emergency'.
  if (!given) return '';
  // Spaces and hyphens become underscores: "mental health" is looked up as MENTAL_HEALTH. Codes
  // come first so that short ones such as ED or OT are settled before beginnings are compared.
  const byCode = own(REPORT_DEPARTMENT_ALIASES, given.toUpperCase().replace(/[\s-]+/g, '_'));
  if (byCode) return byCode;
  const lower = given.toLowerCase();
  const snake = lower.replace(/[\s-]+/g, '_');
  const exact = [lower, snake].find(key => Object.hasOwn(REPORT_DEPARTMENTS, key));
  if (exact) return exact;
  // Beginnings are compared both ways: "dental_unit" begins with 'dental', and 'pharmacy' begins
  // with "pharm". Where several keys fit, the order of REPORT_DEPARTMENTS decides, so "hi" becomes
  // 'hiv' and not 'histopathology'; moving entries there can change results.
  return (
    own(REPORT_DEPARTMENT_PHRASES, lower) ??
    Object.keys(REPORT_DEPARTMENTS).find(key => snake.startsWith(key) || key.startsWith(snake)) ??
    snake
  );
}

/**
 * A key without an entry is made readable: 'ward_7' becomes "Ward 7".
 */
export const reportDepartmentLabel = (key: string): string =>
  Object.hasOwn(REPORT_DEPARTMENTS, key)
    ? REPORT_DEPARTMENTS[key]!.label
    : key.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase());
