/*
 * Unpacks a small pipe-separated table into treatment guidelines, one for each pairing of a
 * diagnosis code and a medicine row. A row is cut into lines, then columns, and its comma list of
 * codes is spread out, so the five malaria codes of artemether-lumefantrine yield five guidelines
 * that differ only in code and id. Columns are read by position alone: a value put in the wrong
 * place ends up in the wrong field without any error.
 */
import { sampleId } from '../kit/sample';

export interface Guideline {
  _id: string;
  genericName: string;
  /** Of the product that is suggested with it, where the pharmacy has several. */
  strength?: string;
  /**
   * A three-character category such as J18, without the decimals that codes like J18.9 carry in
   * the ICD10 list.
   */
  icdCode: string;
  line: number;
  minAgeYears?: number;
  maxAgeYears?: number;
  dose?: number;
  doseUnit?: string;
  dosePerKg?: number;
  /**
   * Set only together with dosePerKg, from the dose column and in the same doseUnit: the
   * children's amoxicillin row gives 40 per kg and 1000 at most.
   */
  maxDose?: number;
  frequency?: string;
  route?: string;
  durationDays?: number;
  source?: string;
  /**
   * Lets rows carry further keys, such as the id and createdAt added below.
   */
  [more: string]: unknown;
}

const SOURCE = 'National Standard Treatment Guidelines 2021';

/** Diagnoses | medicine | strength | dose | unit | per kg | frequency | route | days | line | from and to which year */
const ROWS = `
J18|Amoxicillin|500 mg|500|mg||three_times_daily|oral|7|1|12-
J18|Amoxicillin|250 mg/5 mL|1000|mg|40|twice_daily|oral|5|1|0-11
J18|Doxycycline|100 mg|100|mg||twice_daily|oral|7|1
J18|Azithromycin|500 mg|500|mg|10|once_daily|oral|3|2
B50,B51,B52,B53,B54|Artemether-lumefantrine|80/480 mg|1|tablet||twice_daily|oral|3|1
I10,I11,I12,I13,I15|Amlodipine|5 mg|5|mg||once_daily|oral|30|1
I10,I11,I12,I13,I15|Enalapril|5 mg|5|mg||once_daily|oral|30|2
E11|Metformin|500 mg|500|mg||twice_daily|oral|30|1
L03|Flucloxacillin|500 mg|500|mg|12.5|four_times_daily|oral|7|1
J45|Salbutamol|100 mcg|2|puffs||prn|inhalation|30|1
J00,J01,J02,J03,J04,J05,J06,H66|Paracetamol|500 mg|1000|mg|15|four_times_daily|oral|3|1
A09|Oral rehydration salts|20.5 g|1|sachet||prn|oral|3|1
M54|Ibuprofen|400 mg|400|mg|10|three_times_daily|oral|5|1
N39|Nitrofurantoin|100 mg|100|mg||twice_daily|oral|5|1`;

/** Which medicine treats what, as the hospital keeps it; medicines are suggested to doctors out of these. */
export const guidelines = (): Guideline[] =>
  ROWS.trim()
    .split('\n')
    .flatMap(row => {
      // Columns that a row leaves empty arrive as '' and not as undefined, so the spreads below
      // can drop them by a plain truth test.
      const [codes = '', genericName = '', strength, dose, doseUnit, perKg, frequency, route, ...more] =
        row.split('|');
      // Most rows stop after the line number, hence the default for the years.
      const [days, line, years = ''] = more;
      // '12-' gives '12' and '', so a lower limit only; '0-11' gives both, and the text '0' still
      // counts as true, so an age of 0 is kept. Without years both tests fail and no limit is set.
      const [from, to] = years.split('-');
      return codes.split(',').map(icdCode => {
        // The years belong in the key because J18 has amoxicillin twice, for 12 and over and for 0
        // to 11; without them both rows would ask for the same id.
        const _id = sampleId('guideline', `${icdCode} ${genericName}${years}`);
        return {
          _id,
          id: _id,
          genericName,
          strength,
          icdCode,
          line: Number(line),
          dose: Number(dose),
          doseUnit,
          frequency,
          route,
          durationDays: Number(days),
          source: SOURCE,
          ...(from && { minAgeYears: Number(from) }),
          ...(to && { maxAgeYears: Number(to) }),
          ...(perKg && { dosePerKg: Number(perKg), maxDose: Number(dose) }),
          createdAt: '2023-02-01T00:00:00.000Z',
        };
      });
    });
