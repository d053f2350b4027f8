import { substancesIn } from './allergyComparison';
import { membersOf } from './allergyFamilies';
import { medicineKey } from './medicineWords';

/** A medicine as far as others beside it, or a result, matter. */
export interface MetMedicine {
  name: string;
  /** The formulary's word for its family. Whoever gives a dose, or types a name freely, has none. */
  drugClass?: string;
}

/** Not aspirin: for the heart, and in pregnancy, it is taken in small doses on purpose. */
export const ANTI_INFLAMMATORY = `${membersOf('nsaids', 'aspirin')}, celecoxib, etoricoxib`;

/** Each of them can stop the breath. */
export const OPIOIDS = `diamorphine, ${['opioids-morphine', 'opioids-fentanyl', 'tramadol'].map(family => membersOf(family)).join(', ')}`;
export const SLEEP = membersOf('benzodiazepines');
/** Heparin and its relatives: two at once make people bleed. */
export const HEPARINS = `${membersOf('heparins')}, fondaparinux`;

/** What the classes hold that rules name, so that a name alone will do. A hospital's pharmacist has to confirm each row. */
export const MEDICINE_CLASSES: Readonly<Record<string, string>> = {
  anticoagulants: `warfarin, acenocoumarol, ${HEPARINS}, rivaroxaban, apixaban, edoxaban, dabigatran`,
  NSAIDs: `aspirin, ${ANTI_INFLAMMATORY}`,
  'ACE inhibitors': membersOf('ace'),
  'angiotensin blockers': 'losartan, candesartan, irbesartan, olmesartan, telmisartan, valsartan',
  // Timolol is for the eyes.
  'beta blockers': membersOf('beta-blockers', 'timolol'),
  diuretics:
    'furosemide, bumetanide, torasemide, hydrochlorothiazide, chlortalidone, indapamide, amiloride, spironolactone, mannitol',
  insulins: `insulin, ${membersOf('insulins')}`,
  nitrates: membersOf('nitrates'),
  sulfonylureas: membersOf('sulfonylureas'),
  statins: membersOf('statins'),
};

function readNames(names: string) {
  const all = names.split(', ');
  const medicines = all.flatMap(name => MEDICINE_CLASSES[name]?.split(', ') ?? name);
  return { classes: new Set(all.map(name => name.toLowerCase())), keys: medicines.map(medicineKey) };
}

const read = new Map<string, ReturnType<typeof readNames>>();

/** Whether a medicine is one of those that a rule names, medicines and classes with commas between. */
export function isOneOf(names: string, { name, drugClass = '' }: MetMedicine): boolean {
  const { classes, keys } = read.get(names) ?? readNames(names);
  if (!read.has(names)) read.set(names, { classes, keys });
  if (classes.has(drugClass.toLowerCase())) return true;
  const holds = substancesIn(name);
  return keys.some(key => holds.has(key));
}
