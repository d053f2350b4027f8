import { type DosedMedicine, isAsNeeded, timesADay } from './doseLimits';
import { saysSlowRelease, wantedIn } from './medicineFacts';
import { medicineKey, namesWithin } from './medicineWords';

/**
 * Of these a slow-release dose lasts 12 hours or more. Slow potassium, levodopa, mesalazine and paracetamol are taken oftener,
 * and so is the diltiazem of 60 mg that is called slow. Source: BNF; a hospital's pharmacist has to confirm it before use.
 */
export const SLOW_RELEASE = {
  medicines:
    'morphine, oxycodone, hydromorphone, tramadol, tapentadol, dihydrocodeine, nifedipine, felodipine, diltiazem, verapamil, metoprolol, propranolol, doxazosin, isosorbide mononitrate, isosorbide dinitrate, metformin, gliclazide, carbamazepine, sodium valproate, lithium carbonate, theophylline, aminophylline, diclofenac, ibuprofen, naproxen, venlafaxine, quetiapine, bupropion, clarithromycin, oxybutynin, tolterodine',
  /** Their names don't say it. */
  brands:
    'MST, MXL, Zomorph, Morphgesic, Kapanol, Kadian, Longtec, Targin, Targinact, Coracten, Priadel, Lithobid, Imdur',
  /** In these strengths there is no plain form. */
  strengths: 'nifedipine 30 mg, nifedipine 60 mg, gliclazide 30 mg, gliclazide 60 mg',
  oftener: 'diltiazem 60 mg',
};

const BRANDS = new RegExp(`\\b(?:\\w*contin(?:us)?|${SLOW_RELEASE.brands.replaceAll(', ', '|')})\\b`, 'i');
/** A brand may stand beside the syrup, too. */
const OTHER_FORM = /injection|infusion|solution|syrup|suspension|drops|patch|gel\b|cream|suppositor/i;
const OTHER_WAY = /intra|subcut|topical|inhal|rectal|sublingual/i;

/** Names, each with the strengths for which it stands in a list; none where it stands there for all. */
function readNames(list: string): ReadonlyMap<string, string[]> {
  const found = new Map<string, string[]>();
  for (const entry of list.split(', ')) {
    const [, name = entry, strength] = /^(\D+) (\d+ mg)$/.exec(entry) ?? [];
    const key = medicineKey(name);
    found.set(key, [...(found.get(key) ?? []), ...(strength ? [strength] : [])]);
  }
  return found;
}

let lists: Readonly<Record<'medicines' | 'strengths' | 'oftener', ReadonlyMap<string, string[]>>> | undefined;

function isListed(list: keyof NonNullable<typeof lists>, text: string): boolean {
  const { medicines, strengths, oftener } = SLOW_RELEASE;
  lists ??= { medicines: readNames(medicines), strengths: readNames(strengths), oftener: readNames(oftener) };
  const isOf = (strength: string) =>
    new RegExp(`(?<![\\d.,/])${strength.replace(' ', '\\s*')}\\b`, 'i').test(text);
  return namesWithin(text, lists[list]).some(held => held.length === 0 || held.some(isOf));
}

export function isSlowRelease(medicine: DosedMedicine): boolean {
  const { drug, brand = '', strength = '', form = '', route = '' } = medicine;
  const text = [drug, strength, brand, form].join(' ');
  if (OTHER_WAY.test(route) || OTHER_FORM.test(form) || isListed('oftener', text)) return false;
  return (
    BRANDS.test(text) || (saysSlowRelease(text) && isListed('medicines', text)) || isListed('strengths', text)
  );
}

const BROKEN = /\b(?:crush|chew)|\b(?:tube|nasogastric|ngt?|peg|gastrostomy)\b/;
const BY_TUBE = /gastr|jejun|tube|\b(?:ng|peg|enteral)\b/i;

/** What speaks against the way in which a slow-release medicine is ordered. */
export function slowReleaseDangers(medicine: DosedMedicine): { text: string; note: string }[] {
  const { frequency = '', route = '', instructions } = medicine;
  const isBroken = BY_TUBE.test(route) || BROKEN.test(wantedIn(instructions));
  const isNeeded = isAsNeeded(frequency);
  const isOften = (timesADay(frequency) ?? 0) > 2;
  if (!(isBroken || isNeeded || isOften) || !isSlowRelease(medicine)) return [];
  const found = [];
  if (isNeeded)
    found.push({
      text: 'Slow-release, and ordered as needed: it begins late and lasts 12 hours or more.',
      note: 'Choose the plain form, or fixed times.',
    });
  else if (isOften)
    found.push({
      text: 'Slow-release: a dose lasts 12 hours or more. Given more than twice a day, they pile up.',
      note: 'Choose the plain form, or twice a day at most.',
    });
  if (isBroken)
    found.push({
      text: 'Slow-release: crushed, chewed or through a tube the whole dose acts at once.',
      note: 'Choose a liquid or the plain form.',
    });
  return found;
}
