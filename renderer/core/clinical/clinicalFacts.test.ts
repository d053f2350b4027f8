/*
 * Builds one Markdown document from the tables that the clinical checks use and compares it with a
 * file kept under docs. The whole text is put together once, while the module loads: helpers turn
 * imported tables into rows, `table` joins them, and one template literal sets them between fixed
 * sentences. The single test then only compares the finished string. A limit, name or source that
 * changes in an imported table, and is printed, therefore fails the test until the file is written
 * anew, so the list cannot drift from the tables unnoticed.
 */
import { expect, test } from 'vitest';
import { COMA_SCORE } from './consciousness';
import { DOSES } from './doseTable';
import { HIV_DOSES, INFANT_DOSES } from './hivDoses';
import { INTERACTIONS } from './interactions';
import { IN_PREGNANCY } from './medicineChecks';
import { MEDICINE_CLASSES } from './medicineClasses';
import { wordedDose, wordedFrequency } from './medicineFacts';
import { OTHER_NAMES } from './medicineNames';
import { NOT_DAILY } from './notDaily';
import { BLOOD_LOSS, FETAL_HEART, PULSE_AFTER_BIRTH } from './pregnancy';
import { CYCLE_COUNTS, RESULT_DANGERS, WATCHED_MEDICINES } from './resultDangers';
import { SLOW_RELEASE } from './slowRelease';
import { STI_DOSES } from './stiDoses';
import { POSSIBLE_VALUES } from './testFacts';
import { SMALL_AT_BIRTH, VACCINES } from './vaccineFacts';

/**
 * In Markdown a pipe inside a cell would end the cell and shift those after it, so "a|b" is
 * written "a/b". A non-breaking space becomes an ordinary one.
 */
const plain = (text: string) => text.replaceAll('\u00A0', ' ').replaceAll('|', '/');
/**
 * The titles decide the width: the second row has one "---" for each of them, which Markdown needs
 * to see a table. Nobody checks the length of the other rows, so their cells must stand in the
 * order of the titles. Null and undefined give an empty cell, while 0 is printed as "0".
 */
const table = (titles: readonly string[], rows: readonly (readonly unknown[])[]) =>
  [titles, titles.map(() => '---'), ...rows]
    .map(row => `| ${row.map(cell => plain(String(cell ?? ''))).join(' | ')} |`)
    .join('\n');

/** Each medicine with its limits, as `doseTable.ts` writes them. */
function doses() {
  // One entry for each line that is not indented: its fields between pipes as `head`, and the
  // indented lines below it as `limits`.
  const found: { head: string[]; limits: string[] }[] = [];
  // An indented line belongs to the medicine above it, so the order of lines matters. The first
  // line that is not empty has to name a medicine: with an indented one `found.at(-1)` is
  // undefined and the whole file fails to load.
  for (const line of DOSES.split('\n').filter(Boolean))
    if (line.startsWith('  ')) found.at(-1)!.limits.push(line.trim());
    else found.push({ head: line.split('|'), limits: [] });
  // A limit of nothing reads as a ban: "x: 0 mg" becomes "x: not given". The colon and the spaces
  // around the 0 keep "x: 10 mg" and "x: 0.5 mg" as they are. A medicine without limits gets a
  // dash.
  return found.map(({ head, limits }) => {
    // Fields are known by position alone, and the second and third are left out of the list. A
    // line may end early: `source` is then empty text, on which `includes` and `replace` still
    // work.
    const [name = '', , , notUnder, way, note, source = ''] = head;
    // The mark in the source is read before it is cut from the printed cell. A medicine that
    // carries it stands in the list at the top and in the table of doses as well.
    return {
      isOpen: source.includes('to be confirmed first'),
      row: [
        name,
        limits.map(limit => limit.replace(/: 0 \w+$/, ': not given')).join('<br>') || '–',
        [notUnder && `not under ${notUnder}`, way === 'surface' && 'by body surface', note]
          .filter(Boolean)
          .join('; '),
        source.replace(' to be confirmed first', ''),
      ],
    };
  });
}

/**
 * A band names only its lower end, and the next one ends it, so the bands have to rise. With bands
 * from 3, 6 and 10 kg, index 0 gives "from 3 kg" and index 2, after which none follows, "from 10
 * kg on".
 */
const kg = (bands: readonly (readonly [number, ...unknown[]])[], at: number) =>
  bands[at + 1] ? `from ${bands[at]![0]} kg` : `from ${bands[at]![0]} kg on`;

/** "low platelet" from the pattern that finds it. */
const resultName = ({ source }: RegExp, side: string) =>
  `${side} ${source
    .replace(/\(\?!.*?\)|\\b|[()?]/g, '')
    .replace(/\[(\w)\w+\]/g, '$1')
    .replaceAll('|', ' or ')}`;

/**
 * Some entries are functions that need a number before they give an order. They are called with 7
 * here so that all have one shape; the table prints name, dose, way and frequency of the result.
 */
const sti = Object.values(STI_DOSES).map(each => (typeof each === 'function' ? each(7) : each));

/**
 * Line breaks and blank lines in here are part of the compared text, and a table needs the blank
 * line before it. Values that a row leaves out are filled in here: 28 days as the least gap of a
 * vaccine, once daily for an HIV medicine. `isAsked` is printed the other way round: where it is
 * set, the column "Asks for a reason" says "no". `toReversed` copies the birth weights, where
 * `reverse` would turn the shared table itself.
 */
const FACTS = `# Clinical facts that a hospital has to confirm

Screens and local servers compare medicines, vaccines and results with these figures. They are limits for asking back, no
advice for treatment, and come from published guidance: **a pharmacist and a physician of the hospital confirm each of them
before use.** They stand in \`renderer/core/clinical\`; this list is made from them, by \`npx vitest run --project rules
renderer/core/clinical/clinicalFacts.test.ts -u\`.

## To be confirmed first

- ${doses()
  .filter(({ isOpen }) => isOpen)
  .map(({ row }) => row[0])
  .join(', ')}: the sources differ.
- Gonorrhoea: the guidelines give 250 mg, 500 mg and 1 g of ceftriaxone. Choose one.
- Gentamicin 240 mg with doxycycline against urethral discharge stands in no guideline that we know.
- Pyridoxine beside preventive isoniazid: the guidelines give 10 to 25 mg a day.
- BCG of a baby that was born before ${SMALL_AT_BIRTH.weeks} weeks or with less than ${SMALL_AT_BIRTH.grams} g: whoever gives it is told to ask a doctor whether it should wait.
- Every limit for weak kidneys ("kidneys under", in mL per minute).

## Highest usual doses

${table(
  ['Medicine', 'At most', 'To know', 'Source'],
  doses().map(({ row }) => row),
)}

## Not every day

${table(
  ['Medicine', 'How often', 'Each day it', 'To know'],
  NOT_DAILY.map(({ medicines, purpose, howOften, ifDaily, note }) => [
    [medicines, purpose && `(${purpose})`].filter(Boolean).join(' '),
    howOften,
    ifDaily,
    note,
  ]),
)}

Sources: ISMP, IMSN, WHO, BNF.

## Slow-release medicines

Of these a slow-release dose lasts 12 hours or more: more than two a day, as needed, crushed or through a tube are asked about.

- By a word such as “SR”, “MR”, “XL” or “retard”: ${SLOW_RELEASE.medicines}.
- By their brand alone: those that end in “contin”, ${SLOW_RELEASE.brands}.
- By their strength alone: ${SLOW_RELEASE.strengths}.
- Taken oftener though it is called slow: ${SLOW_RELEASE.oftener}.

Source: BNF.

## What must not meet

${table(
  ['Medicines', 'The last one', 'What to do', 'Asks for a reason', 'Source'],
  INTERACTIONS.map(({ between, harm, advice, isAsked, underDays, source }) => [
    between.join(' + ') + (underDays ? ` (under ${underDays} days of age)` : ''),
    harm,
    advice,
    isAsked ? 'no' : 'yes',
    source,
  ]),
)}

## What the classes of these tables hold

${table(['Class', 'Medicines'], Object.entries(MEDICINE_CLASSES))}

## What else medicines are called

Checked like the medicine itself, beside the brands that the tables of allergies name.

${table(
  ['Medicine', 'Also'],
  OTHER_NAMES.trim()
    .split('\n')
    .map(row => row.split('='))
    .map(([name, ...others]) => [name, others.join(', ')]),
)}

## Medicines that make a critical result worse

They are asked about until it has been measured again, whoever has taken note of it.

${table(
  ['Result', 'Medicines', 'What they do', 'What to do', 'Source'],
  RESULT_DANGERS.map(({ test: name, side, medicines, harm, advice, source }) => [
    resultName(name, side),
    medicines,
    harm,
    advice,
    source,
  ]),
)}

A cycle of chemotherapy is asked about with fewer ${CYCLE_COUNTS.map(({ name, least }) => `${name} than ${least}`).join(', ')}
(×10⁹/L) in the last count of 30 days, though the laboratory calls them only low, and where nobody has counted since then.
Source: own, common practice.

## Results that hardly anybody alive has

The laboratory is asked whether they are right before they are saved.

${table(
  ['Test', 'Unit', 'At least', 'At most'],
  POSSIBLE_VALUES.map(({ names, unit, least, most }) => [names.join(', '), unit, least, most]),
)}

Source: own, from values that were reported of survivors.

Where a culture of blood or of the fluid around the brain, or the cryptococcal antigen, tells of germs, the laboratory is asked
whether it is critical. Source: own, common practice.

## Medicines that are measured as long as they are taken

They are asked about where nobody has measured in time.

${table(
  ['Medicines', 'Days', 'What is asked', 'What to do', 'Source'],
  WATCHED_MEDICINES.map(({ medicines, days, missing, advice, source }) => [
    medicines,
    days,
    missing,
    advice,
    source,
  ]),
)}

## In pregnancy

${table(
  ['Medicines', 'Weeks', 'What they do', 'Instead', 'Asks for a reason'],
  IN_PREGNANCY.map(({ medicines, from, until, harm, instead, isAsked }) => [
    medicines,
    from ? `from ${from}` : until ? `until ${until}` : 'all',
    harm,
    instead,
    isAsked ? 'no' : 'yes',
  ]),
)}

Sources: BNF, WHO.

The heart of the child beats ${FETAL_HEART.least} to ${FETAL_HEART.most} times a minute between contractions; slower or faster, whoever writes it down is told
to listen again and to call a doctor. Sources: FIGO, NICE.

After a birth a blood loss of ${BLOOD_LOSS.much} mL is too much, and one of ${BLOOD_LOSS.severe} mL severe; a pulse over ${PULSE_AFTER_BIRTH} may tell of one that nobody sees.
Whoever writes it down is told to call a doctor at once, and whoever looks after her hears of it: the observations of a day
count together, since each holds what was lost since the one before. Source: WHO.

The early warning score NEWS2 of an adult has seven parts. A ward seldom writes down oxygen and how awake somebody is: the score is
then told as "at least". A Glasgow coma score below ${COMA_SCORE.awake} counts as not alert, one below ${COMA_SCORE.coma} is a coma and alarms. Source: Royal College
of Physicians.

## HIV medicines by weight

${table(
  ['Medicine', 'Weight', 'Dose', 'Tablet or syrup', 'How often'],
  Object.entries(HIV_DOSES).flatMap(([name, bands]) =>
    bands.map(([, amount, unit, strength, frequency = 'once_daily'], at) => [
      name,
      kg(bands, at),
      wordedDose(amount, unit),
      strength,
      wordedFrequency(frequency),
    ]),
  ),
)}

Children of a mother with HIV, for six weeks: nevirapine once a day, ${INFANT_DOSES.birthWeight
  .toReversed()
  .map(([from, mg]) => `${mg} mg from ${from} kg at birth`)
  .join(
    ', ',
  )}, else ${INFANT_DOSES.mgPerKgBelow} mg per kg. At high risk zidovudine twice a day in the same amounts besides,
then for six more weeks nevirapine ${INFANT_DOSES.afterSixWeeks.nevirapine} mg once and zidovudine ${INFANT_DOSES.afterSixWeeks.zidovudine} mg twice a day.
Source: WHO, consolidated guidelines on HIV.

## Sexually transmitted infections

${table(
  ['Medicine', 'Dose', 'Way', 'How often'],
  sti.map(({ medicationName, dosage, dosageUnit, route, frequency }) => [
    medicationName,
    wordedDose(dosage, dosageUnit),
    route,
    wordedFrequency(frequency),
  ]),
)}

Which of them against what, and for how many days, stands in \`servers/shared/stiCatalogue.ts\`. Sources: WHO 2021, CDC 2021.

## Vaccines

${table(
  ['Vaccine', 'Holds', 'Counts from', 'Least gap'],
  VACCINES.map(({ names, holds, fromDays, gapDays = 28 }) => [
    names.split(', ')[0],
    holds,
    `${fromDays} days`,
    `${gapDays} days`,
  ]),
)}

A booster counts from 12 months on, and 6 months after the dose before it. Source: WHO, recommendations for routine
immunization.
`;

// The comparison is a promise, and the arrow function returns it so that the test waits for it.
// The path counts from the folder of this test, three levels up.
test('the list that a hospital confirms says what the screens reckon with', () =>
  expect(FACTS).toMatchFileSnapshot('../../../docs/clinical-facts.md'));
