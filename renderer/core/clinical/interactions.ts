/*
 * Holds the rules on medicines that must not meet, and finds those that a wanted medicine breaks
 * beside others. `interactionsWith` looks for the wanted one in each rule, lets `partners` fill
 * the remaining places from the others, and builds one concern for each group found, with
 * `whereIn` telling where its members come from. `interactionConcerns` passes on the concerns
 * alone, while `workAlike` reads the same table for rules that name one list twice. The order
 * inside `between` carries meaning, since its last place decides whose name opens the message.
 */
import { capital } from '#core/kit/words';
import type { MedicineConcern } from './medicineChecks';
import { ANTI_INFLAMMATORY, HEPARINS, isOneOf, type MetMedicine, OPIOIDS, SLEEP } from './medicineClasses';

/** Whether the patient has it already, or gets it with the one that is looked at. */
export interface OtherMedicine extends MetMedicine {
  /**
   * Changes the wording alone, "Takes warfarin already." or "Warfarin is prescribed with it."; a
   * rule applies either way.
   */
  isTaken: boolean;
}

/**
 * One rule with two or three places, each a comma-separated list of which one medicine is enough.
 * All places have to be filled, by different entries. The same list twice means two medicines of
 * one kind.
 */
interface Interaction {
  /** Medicines, or classes of the formulary, that meet. The last one is what does harm beside the others. */
  between: readonly string[];
  /**
   * Goes on from the capitalised name of the harmful medicine, so it starts in the middle of a
   * sentence and ends with a full stop: "Amiodarone" + "strengthens warfarin: danger of bleeding."
   */
  harm: string;
  /**
   * Shown unchanged whichever of the medicines is looked at, so it has to name what it means and
   * cannot say "this one".
   */
  advice: string;
  /** A mild question: nobody has to give a reason. */
  isAsked?: true;
  /** It holds for somebody younger alone. */
  underDays?: number;
  /**
   * No lookup here reads it; it tells whoever confirms the row where to look.
   */
  source: string;
}

/**
 * These lists are also joined into longer ones with ", ", so they need the same separator and none
 * at the end. `workAlike` recognises a rule for one kind by both places being the same text, so a
 * pair has to use the same constant twice.
 */
const PRESSURE = 'ACE inhibitors, angiotensin blockers';
const NEWER_THINNERS = 'rivaroxaban, apixaban, edoxaban, dabigatran';
/**
 * These speed up the breakdown of other medicines in the liver, which is why the three rules that
 * use the list speak of something becoming too weak. A medicine against fits without that effect
 * does not belong here.
 */
const FITS = 'carbamazepine, phenytoin, phenobarbital';

/** What must not meet, or only with care. A hospital's pharmacist has to confirm each row before use. */
export const INTERACTIONS: readonly Interaction[] = [
  {
    between: [
      'warfarin',
      'amiodarone, metronidazole, fluconazole, co-trimoxazole, clarithromycin, erythromycin, ciprofloxacin',
    ],
    harm: 'strengthens warfarin: danger of bleeding.',
    advice: 'Lower the dose of warfarin and check the INR within a week.',
    source: 'BNF',
  },
  {
    between: ['warfarin', 'NSAIDs'],
    harm: 'strengthens warfarin: danger of bleeding.',
    advice: 'Paracetamol for pain instead; aspirin for the heart only where both are meant.',
    source: 'BNF',
  },
  {
    between: [HEPARINS, HEPARINS],
    harm: 'is a heparin as well: together they make people bleed.',
    advice: 'Stop one of the two.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [`warfarin, ${HEPARINS}`, NEWER_THINNERS],
    harm: 'thins the blood as well: together they make people bleed.',
    advice: 'Stop one of the two.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [NEWER_THINNERS, NEWER_THINNERS],
    harm: 'thins the blood as well: together they make people bleed.',
    advice: 'Stop one of the two.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [NEWER_THINNERS, ANTI_INFLAMMATORY],
    harm: 'beside a medicine that thins the blood makes the stomach bleed.',
    advice: 'Paracetamol for pain instead.',
    source: 'BNF',
  },
  {
    between: [`warfarin, ${NEWER_THINNERS}`, `rifampicin, ${FITS}`],
    harm: 'makes the medicine that thins the blood too weak: clots come back.',
    advice:
      'Enoxaparin instead; warfarin needs an INR each week, and a smaller dose once the other is stopped.',
    source: 'BNF',
  },
  {
    between: ['azathioprine, mercaptopurine', 'allopurinol'],
    harm: 'raises the level of it fourfold: the blood cells fail.',
    advice: 'Give a quarter of the dose, or choose another.',
    source: 'BNF',
  },
  {
    between: [PRESSURE, 'spironolactone, potassium chloride'],
    harm: 'raises potassium together with a blood pressure medicine.',
    advice: 'Check potassium and creatinine within a week.',
    source: 'BNF',
  },
  {
    between: ['spironolactone', 'potassium chloride'],
    harm: 'raises potassium, and spironolactone keeps it in the body: the heart may stop.',
    advice: 'Stop one of the two, and check potassium today.',
    source: 'BNF',
  },
  {
    between: [`${PRESSURE}, spironolactone`, 'co-trimoxazole, trimethoprim'],
    harm: 'raises potassium within days.',
    advice: 'Check potassium after 3 to 5 days, or choose another antibiotic.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [PRESSURE, PRESSURE],
    harm: 'works in the same way: together they raise potassium and make the kidneys fail.',
    advice: 'Stop one of the two.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: ['digoxin', 'amiodarone, verapamil, quinine, clarithromycin, erythromycin'],
    harm: 'raises the level of digoxin: it becomes a poison.',
    advice: 'Halve the dose of digoxin, and watch pulse and level.',
    source: 'BNF',
  },
  {
    between: ['beta blockers', 'verapamil'],
    harm: 'with a beta blocker can stop the heart.',
    advice: 'Choose another, such as amlodipine.',
    source: 'BNF',
  },
  {
    between: ['aminophylline, theophylline', 'ciprofloxacin, clarithromycin, erythromycin'],
    harm: 'raises the level of theophylline: fits, and a racing heart.',
    advice: 'Choose another antibiotic; else lower the dose and measure the level.',
    source: 'BNF',
  },
  {
    between: ['colchicine', 'clarithromycin, erythromycin, verapamil, ritonavir'],
    harm: 'raises the level of colchicine: it has killed.',
    advice: 'Pause colchicine, or choose another.',
    source: 'BNF',
  },
  {
    between: [ANTI_INFLAMMATORY, ANTI_INFLAMMATORY],
    harm: 'is an anti-inflammatory as well: the stomach may bleed, and the kidneys fail.',
    advice: 'Stop one of the two; paracetamol beside the other.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [SLEEP, OPIOIDS],
    harm: 'beside a medicine for sleep or fits can stop the breath.',
    advice: 'Smaller doses of both, and watch the breathing.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: [PRESSURE, 'diuretics', ANTI_INFLAMMATORY],
    harm: 'beside a blood pressure medicine and a diuretic can make the kidneys fail.',
    advice: 'Paracetamol instead; else check creatinine within a week.',
    source: 'BNF',
  },
  {
    between: [
      'lithium carbonate, lithium',
      `${PRESSURE}, hydrochlorothiazide, chlortalidone, indapamide, furosemide, ${ANTI_INFLAMMATORY}`,
    ],
    harm: 'keeps lithium in the body: it becomes a poison.',
    advice:
      'Choose another, such as paracetamol or amlodipine; else measure the lithium level within a week.',
    source: 'BNF',
  },
  {
    between: ['nitrates', 'sildenafil'],
    harm: 'with a nitrate: blood pressure may collapse.',
    advice: 'Do not give both.',
    source: 'BNF',
  },
  {
    between: ['methotrexate', 'co-trimoxazole, trimethoprim, NSAIDs'],
    harm: 'with methotrexate harms the blood cells.',
    advice: 'Choose another.',
    source: 'BNF',
  },
  {
    between: ['statins', 'clarithromycin, erythromycin'],
    harm: 'with a statin may destroy muscle.',
    advice: 'Pause the statin.',
    source: 'BNF',
  },
  {
    between: ['dolutegravir', 'rifampicin'],
    harm: 'halves dolutegravir, and the virus becomes resistant.',
    advice:
      'Give dolutegravir 50 mg twice a day: beside the combined tablet one of 50 mg, 12 hours later. A child gets its dose twice a day.',
    source: 'WHO, consolidated guidelines on HIV',
  },
  {
    between: ['lopinavir, ritonavir, atazanavir, darunavir, nevirapine', 'rifampicin'],
    harm: 'makes the HIV medicine too weak, and the virus becomes resistant.',
    advice: 'Choose another regimen, usually with dolutegravir twice a day.',
    source: 'WHO, consolidated guidelines on HIV',
  },
  {
    between: ['dolutegravir', FITS],
    harm: 'weakens dolutegravir, and the virus becomes resistant.',
    advice: 'Give dolutegravir 50 mg twice a day, or another medicine against fits.',
    source: 'product information of dolutegravir',
  },
  {
    between: [
      'dolutegravir',
      'ferrous sulfate, calcium carbonate, aluminium-magnesium hydroxide, zinc sulfate',
    ],
    harm: 'keeps dolutegravir from being taken up.',
    advice: 'Take dolutegravir 2 hours before it or 6 hours after.',
    isAsked: true,
    source: 'product information of dolutegravir',
  },
  {
    between: ['metformin', 'dolutegravir'],
    harm: 'raises the level of metformin.',
    advice: 'Metformin 1 g a day at most.',
    isAsked: true,
    source: 'product information of dolutegravir',
  },
  {
    between: ['simvastatin, ergometrine, midazolam', 'ritonavir'],
    harm: 'raises the level of it manyfold.',
    advice: 'Never together: atorvastatin, oxytocin or lorazepam instead. Midazolam by mouth above all.',
    source: 'BNF',
  },
  {
    between: [
      'levonorgestrel-ethinylestradiol, levonorgestrel',
      `rifampicin, nevirapine, ritonavir, ${FITS}`,
    ],
    harm: 'weakens the pill and the implant: she may become pregnant.',
    advice: 'Another contraception: a coil, or the injection.',
    isAsked: true,
    source: 'WHO, medical eligibility criteria for contraceptive use',
  },
  {
    between: ['phenytoin, carbamazepine', 'isoniazid'],
    harm: 'raises the level of the medicine against fits.',
    advice: 'Watch for drowsiness and an unsteady gait; measure the level.',
    isAsked: true,
    source: 'BNF',
  },
  {
    between: ['ceftriaxone', 'calcium gluconate, calcium chloride, compound sodium lactate'],
    harm: 'and ceftriaxone form crystals in a newborn’s lungs and kidneys: it killed.',
    advice: 'Cefotaxime instead.',
    underDays: 28,
    source: 'BNF for Children',
  },
];

/**
 * Gives "a and b" for two names and leaves a single one as it is.
 */
const listInWords = new Intl.ListFormat('en');

/**
 * Tells where the partners come from, those already taken first. With one of each kind it gives
 * two sentences: "Takes enalapril already. Furosemide is prescribed with it." The wanted medicine
 * is not among `met` and so is not named here.
 */
function whereIn(met: readonly OtherMedicine[]): string {
  const taken = met.filter(({ isTaken }) => isTaken).map(({ name }) => name);
  const beside = met.filter(({ isTaken }) => !isTaken).map(({ name }) => name);
  // An empty group leaves `false`, which the filter drops before joining, so no stray space
  // remains.
  return [
    taken.length > 0 && `Takes ${listInWords.format(taken)} already.`,
    beside.length > 0 &&
      `${capital(listInWords.format(beside))} ${beside.length === 1 ? 'is' : 'are'} prescribed with it.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Those who fill the other places of a rule, each with somebody else; of a pair everybody who does. */
function partners<T extends OtherMedicine>(places: readonly string[], others: readonly T[]): T[][] {
  // Fills the places from left to right, one for each call, so a group keeps the order of
  // `places`. `interactionsWith` relies on that when it takes the last member as the harmful one.
  const [first = '', ...rest] = places;
  const found = others.filter(each => isOneOf(first, each));
  // At the last place each match makes a group of its own: warfarin beside both amiodarone and
  // fluconazole gives two concerns.
  if (rest.length === 0) return found.map(each => [each]);
  // With more places to fill, the first complete group ends the search. A rule of three thus gives
  // one concern, even where two diuretics would fit.
  for (const each of found) {
    // Leaves out the entry itself, by identity and not by name, so that one medicine that fits two
    // places cannot fill both. Only the first group from the deeper call is used; if there is
    // none, the next candidate for this place gets its turn.
    const [more] = partners(
      rest,
      others.filter(other => other !== each),
    );
    if (more) return [[each, ...more]];
  }
  // Reached when some place stays empty: a rule of three says nothing about two of its medicines.
  return [];
}

/**
 * What happens when a medicine meets those that somebody takes already, or gets with it, and which ones those are. The
 * sentence begins with the one that does the harm, whichever of them is looked at.
 */
export function interactionsWith<T extends OtherMedicine>(
  wanted: MetMedicine,
  others: readonly T[],
  ageDays?: number,
): { concern: MedicineConcern; met: readonly T[] }[] {
  if (others.length === 0) return [];
  // Concerns come in the order of the table, not by severity, and one wanted medicine can break
  // several rules.
  return INTERACTIONS.flatMap(({ between, harm, advice, isAsked, underDays }) => {
    // A rule with an age limit is skipped when the age is unknown. The limit itself is outside:
    // with 28, a baby of 27 days is covered and one of 28 is not.
    if (underDays !== undefined && !(ageDays !== undefined && ageDays < underDays)) return [];
    // The first place that fits counts. In a rule that names one list twice this is place 0, which
    // leaves the same list for the partner.
    const own = between.findIndex(names => isOneOf(names, wanted));
    if (own < 0) return [];
    // Removes the place by its position. Comparing the text would remove both places of a rule
    // such as two heparins, and leave nobody to look for.
    return partners(
      between.filter((_, at) => at !== own),
      others,
    ).map(met => {
      // The last place does the harm: it is either the wanted medicine or, since the order is
      // kept, the last partner. With two of one kind it is the partner: apixaban wanted beside
      // rivaroxaban gives "Rivaroxaban thins the blood as well".
      const harmful = own === between.length - 1 ? wanted : met.at(-1)!;
      // A rule is critical unless it is marked with `isAsked`, so a new row without the mark gets
      // the stricter treatment.
      const concern: MedicineConcern = {
        kind: 'interaction',
        severity: isAsked ? 'warning' : 'critical',
        message: `${capital(harmful.name)} ${harm} ${whereIn(met)}`,
        advice,
      };
      // `met` holds the caller's own objects, not copies, so a caller can find them again in its
      // list by identity.
      return { concern, met };
    });
  });
}

/** Whether two medicines work in the same way, such as two ACE inhibitors, so that both at once do harm. */
export const workAlike = (one: string, other: string): boolean =>
  INTERACTIONS.some(
    ({ between: [first = '', second, third] }) =>
      first === second && !third && [one, other].every(name => isOneOf(first, { name })),
  );

/**
 * For callers that need the text and not the partners. Two concerns of one rule differ only in the
 * names within their messages, so whoever has to tell the partners apart needs `interactionsWith`.
 */
export const interactionConcerns = (
  wanted: MetMedicine,
  others: readonly OtherMedicine[],
  ageDays?: number,
): MedicineConcern[] => interactionsWith(wanted, others, ageDays).map(({ concern }) => concern);
