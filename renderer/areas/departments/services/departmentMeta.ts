import { formatMoney } from '#core/display/money';
import { asNumber, asText, isRecord } from '#core/kit/answers';

/**
 * Compared letter for letter with the record's `careSetting`; "inpatient" in small letters does
 * not count and leaves the decision to the name.
 */
export const CARE_SETTINGS = ['Inpatient', 'Outpatient', 'Diagnostic & Support'] as const;
export type CareSetting = (typeof CARE_SETTINGS)[number];

interface Appearance {
  icon: string;
  colorClass: string;
  iconColor: string;
  type: CareSetting;
}

const appearance = (icon: string, colorClass: string, iconColor: string, type: CareSetting): Appearance => ({
  icon,
  colorClass,
  iconColor,
  type,
});

const LABORATORY = appearance('beaker', 'blue', '#6366F1', 'Diagnostic & Support');

/** How the usual departments look, and where they belong while nobody has said it. */
export const DEPARTMENT_NAME_PRESETS: ReadonlyMap<string, Appearance> = new Map([
  ['general medicine', appearance('medicine-01', 'blue', '#4599F6', 'Inpatient')],
  ['dermatology', appearance('sparkles', 'purple', '#A855F7', 'Inpatient')],
  ['emergency', appearance('alert-triangle', 'red', '#EF4444', 'Inpatient')],
  ['surgical', appearance('surgical', 'teal', '#14B8A6', 'Inpatient')],
  ['pediatric', appearance('child', 'green', '#22C55E', 'Inpatient')],
  ['maternity', appearance('baby', 'orange', '#F59E0B', 'Inpatient')],
  ['cardiology', appearance('heart', 'red', '#F43F5E', 'Outpatient')],
  ['lab & diagnostics', LABORATORY],
  ['laboratory', LABORATORY],
]);

/**
 * Order and length both matter: changing either gives departments without a preset another colour.
 */
const COLORS = ['blue', 'purple', 'green', 'red', 'orange', 'teal', 'indigo'];
/**
 * The first match wins, and fragments match inside words. "surgical ward" is not the preset
 * "surgical", so it comes here and gets the scissors.
 */
const ICONS: readonly (readonly [icon: string, words: RegExp])[] = [
  ['heart', /heart|cardio/],
  ['child', /child|pedia/],
  ['baby', /baby|mater/],
  ['beaker', /lab|beaker|pharm|test/],
  ['alert-triangle', /alert|emerg|danger/],
  ['scissors', /surg|cut|op/],
];

function settingByName(key: string): CareSetting {
  // Tested before the wards, so "emergency lab" counts as diagnostic although it also contains
  // "emerg".
  if (/lab|diag|imag|xray|scan|patho|pharm/.test(key)) return 'Diagnostic & Support';
  return /ward|icu|med|surg|pedia|mater|emerg/.test(key) ? 'Inpatient' : 'Outpatient';
}

/**
 * The colour is the sum of the letter codes modulo seven, so a name keeps its colour everywhere:
 * "dental" sums to 632, leaves 2 and is green. An empty name sums to 0 and is blue.
 */
const appearanceOf = (key: string): Appearance =>
  DEPARTMENT_NAME_PRESETS.get(key) ?? {
    icon: ICONS.find(([, words]) => words.test(key))?.[0] ?? 'medicine-01',
    colorClass: COLORS[[...key].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % COLORS.length]!,
    iconColor: '#4599F6',
    type: settingByName(key),
  };

const satisfactionClass = (percent: number | undefined) => {
  // No figure is grey, so that it is not taken for a bad score.
  if (percent === undefined) return 'grey';
  if (percent >= 85) return 'green';
  return percent >= 70 ? 'orange' : 'red';
};

/** How a department looks in lists, where it belongs, and the figures that came with it. */
export function getDepartmentMeta(name = '', department: object | undefined = undefined) {
  const record: Record<string, unknown> = { ...department };
  const look = appearanceOf(name.trim().toLowerCase());
  const beds = isRecord(record.bedOccupancy) ? record.bedOccupancy : {};
  const wait = asText(record.avgWaitTimeMinutes);
  const satisfaction = asNumber(record.satisfactionPercent);
  return {
    ...look,
    type: CARE_SETTINGS.find(each => each === record.careSetting) ?? look.type,
    staff: asNumber(record.staffCount) ?? asNumber(record.staff) ?? 0,
    patientsToday: asNumber(record.patientsToday) ?? asNumber(record.patients_today) ?? 0,
    /** Missing where the department reports no beds, which is not zero. */
    bedOccupied: asNumber(beds.occupied),
    bedTotal: asNumber(beds.capacity),
    waitTime: wait ? `${wait} min` : '--',
    satisfaction: satisfaction === undefined ? '--' : `${satisfaction}%`,
    satisfactionClass: satisfactionClass(satisfaction),
    revenue: asText(record.revenueMtd) ? formatMoney(record.revenueMtd, { decimals: 0 }) : '--',
  };
}
