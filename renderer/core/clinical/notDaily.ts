/*
 * Finds out whether an order would repeat daily a medicine that is meant to be given less often,
 * and words the warning. The table of rows is indexed once by the medicines' usual names, so that
 * brands and other spellings in an order reach the same row. A lookup takes the rows whose names
 * stand in the drug's text, then narrows them by route, form, strength and use. The check of an
 * order first asks whether its frequency is daily at all, and only then looks for a row.
 */
import { timesADay } from './doseLimits';
import { medicineKey, namesWithin } from './medicineWords';

export interface NotDaily {
  /**
   * Split at a comma and a space, and each name leads to this same row. Any usual spelling will
   * do, since names are turned into keys before they are compared.
   */
  medicines: string;
  /** The rhythm to offer. */
  howOften: string;
  /** What a dose each day does. */
  ifDaily: string;
  /**
   * Set apart from the wording of ifDaily, which nothing reads for it: "stops the breath" needs
   * the flag just as "kills" does. Left out, it counts as false.
   */
  kills?: boolean;
  /**
   * Handed on beside the warning and never matched against: "daily only in cancer" here exempts no
   * order.
   */
  note?: string;
  /** It holds for these orders only. */
  routes?: readonly string[];
  /**
   * In small letters, as it is looked for within the order's lowercased form. An order without a
   * form doesn't match such a row.
   */
  form?: string;
  /**
   * Looked for in the drug's text, spaces and capitals aside: "fluconazole (150 mg)" holds
   * "150mg", "fluconazole (200 mg)" doesn't. A drug written without its strength doesn't match
   * either.
   */
  strength?: string;
  /** It holds for this use only; daily is right for others. */
  purpose?: string;
}

/**
 * Medicines that are not taken every day. Sources: ISMP, IMSN, WHO, BNF; a hospital's pharmacist has to confirm them
 * before use.
 */
export const NOT_DAILY: readonly NotDaily[] = [
  {
    medicines: 'methotrexate',
    howOften: 'once a week, the day named',
    ifDaily: 'kills',
    kills: true,
    note: 'by mouth or injected; daily only in cancer, by a specialist; folic acid on another day is often mixed up with it',
  },
  {
    medicines: 'vincristine',
    howOften: 'once a week at most',
    ifDaily: 'kills',
    kills: true,
    note: 'into a vein only',
  },
  {
    medicines: 'cyclophosphamide, doxorubicin, cisplatin',
    routes: ['intravenous'],
    howOften: 'in cycles of weeks',
    ifDaily: 'kills',
    kills: true,
    note: 'a total "per cycle" was given each day',
  },
  {
    medicines: 'fentanyl',
    form: 'patch',
    howOften: 'changed every 3 days, the old one off',
    ifDaily: 'kills',
    kills: true,
    note: 'two patches at once stop the breath',
  },
  {
    medicines: 'bedaquiline',
    howOften: 'daily for 2 weeks, then 3 times a week',
    ifDaily: 'harms the heart',
  },
  {
    medicines: 'chloroquine',
    purpose: 'prevention',
    howOften: 'once a week',
    ifDaily: 'harms heart and eyes',
    note: 'daily for 3 days as treatment',
  },
  {
    medicines: 'primaquine',
    purpose: 'G6PD deficiency',
    howOften: 'once a week, 8 weeks',
    ifDaily: 'destroys red cells',
    note: 'else daily for 7 or 14 days',
  },
  {
    medicines: 'sulfadoxine-pyrimethamine',
    howOften: 'once; in pregnancy a month apart',
    ifDaily: 'causes severe skin reactions',
  },
  {
    medicines: 'rifampicin, clofazimine',
    purpose: 'leprosy',
    howOften: 'once a month, watched',
    ifDaily: 'harms',
    note: 'rifampicin 600 mg, clofazimine 300 mg; dapsone 100 mg and clofazimine 50 mg daily beside it; in tuberculosis rifampicin is daily',
  },
  {
    medicines: 'benzathine benzylpenicillin',
    howOften: 'once, weekly (3 times), or every 3 to 4 weeks',
    ifDaily: 'harms',
  },
  {
    medicines: 'medroxyprogesterone',
    routes: ['intramuscular', 'subcutaneous'],
    howOften: 'every 12 to 13 weeks',
    ifDaily: 'harms',
  },
  {
    medicines: 'hydroxocobalamin',
    howOften: '3 times a week for 2 weeks, then every 2 to 3 months',
    ifDaily: 'is wasted',
  },
  { medicines: 'erythropoietin', howOften: '1 to 3 times a week', ifDaily: 'makes clots' },
  {
    medicines: 'vitamin A',
    howOften: 'once, at most on 3 days; else every 4 to 6 months',
    ifDaily: 'poisons',
    note: 'measles, sick eyes: the second dose the next day, the third after 2 to 4 weeks',
  },
  {
    medicines: 'streptokinase',
    howOften: 'once in a life',
    ifDaily: 'is useless and can cause a severe allergy',
  },
  {
    medicines: 'ivermectin, praziquantel, permethrin',
    howOften: 'once, some again after 1 to 2 weeks',
    ifDaily: 'harms or is wasted',
  },
  {
    medicines: 'albendazole, tinidazole',
    howOften: 'once; for some illnesses daily for 3 days or more',
    ifDaily: 'is wasted or right: say what for',
  },
  {
    medicines: 'fluconazole',
    strength: '150 mg',
    howOften: 'once against thrush of the vagina',
    ifDaily: 'is wasted or right: say what for',
    note: '200 mg is daily',
  },
  {
    medicines: 'levonorgestrel',
    strength: '1.5 mg',
    howOften: 'once',
    ifDaily: 'is the wrong tablet',
    note: 'the pill of 30 micrograms is daily',
  },
  {
    medicines: 'alendronate, alendronic acid, risedronate, risedronic acid, mefloquine, dulaglutide',
    howOften: 'once a week',
    ifDaily: 'harms',
  },
  // Their tablets are taken every day.
  {
    medicines: 'semaglutide',
    routes: ['subcutaneous'],
    howOften: 'once a week',
    ifDaily: 'harms',
  },
  {
    medicines: 'buprenorphine',
    form: 'patch',
    howOften: 'changed once a week, some twice: the packet says it; the old one off',
    ifDaily: 'stops the breath',
    kills: true,
  },
];

/**
 * Built at the first lookup and kept from then on, so rows have to stand in NOT_DAILY before that.
 */
let named: Map<string, NotDaily[]> | undefined;
function readTable() {
  const table = new Map<string, NotDaily[]>();
  for (const row of NOT_DAILY)
    for (const name of row.medicines.split(', ')) {
      // The same normalising that namesWithin applies to the order's text; with a plain lowercase
      // key, spellings such as "ph" for "f" would no longer meet.
      const key = medicineKey(name);
      // Appended, not overwritten, so that a medicine can have several rows for several uses; they
      // keep the order of the table.
      table.set(key, [...(table.get(key) ?? []), row]);
    }
  return table;
}

export interface RhythmOrder {
  /** The name, its strength in brackets or not. */
  drug: string;
  form?: string;
  route?: string;
  frequency?: string;
  instructions?: string;
}

const plain = (text: string) => text.toLowerCase().replace(/\s+/g, '');

/** The rhythm of a medicine that is not taken every day; of several uses the one that the order names. */
export function notDaily({
  drug,
  form = '',
  route = '',
  instructions = '',
}: RhythmOrder): NotDaily | undefined {
  named ??= readTable();
  // An unknown route keeps a row, while an unknown form or strength drops it: fentanyl without a
  // form is not taken for a patch.
  const rows = namesWithin(drug, named)
    .flat()
    .filter(
      row =>
        (!row.routes || route === '' || row.routes.includes(route)) &&
        (!row.form || form.toLowerCase().includes(row.form)) &&
        (!row.strength || plain(drug).includes(plain(row.strength))),
    );
  // A row without a purpose fits any instructions, as each text includes the empty one. It would
  // therefore hide a row with a purpose that stands behind it for the same medicine.
  const isMeant = ({ purpose = '' }: NotDaily) => instructions.toLowerCase().includes(purpose.toLowerCase());
  return rows.find(isMeant);
}

/**
 * What speaks against an order that repeats every day, by its code or in words; empty where it may. "When needed" can
 * be every day too.
 */
export function dailyDanger(order: RhythmOrder): { text: string; kills: boolean; note: string } | undefined {
  const { frequency = '' } = order;
  // "stat" is ruled out before its doses are counted, and a frequency that gives no count is taken
  // as 0, so not as daily.
  const isDaily = frequency === 'prn' || (frequency !== 'stat' && (timesADay(frequency) ?? 0) >= 1);
  if (!isDaily) return undefined;
  const found = notDaily(order);
  if (!found) return undefined;
  const { ifDaily, howOften, kills = false, note = '' } = found;
  // ifDaily has to go on from "Every day it": methotrexate gives "Every day it kills. Usually once
  // a week, the day named."
  return { text: `Every day it ${ifDaily}. Usually ${howOften}.`, kills, note };
}
