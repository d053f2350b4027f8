/*
 * Gives medicines their codes and builds the hospital's list and the wider catalogue. codesOf
 * looks a generic name up in ATC and works out the antibiotic category and the high-alert mark;
 * both lists go through it. The catalogue joins the sample's drugs with the products read from
 * FURTHER, drops repeats by keyOf, sorts, and only then numbers. It is built once, when the module
 * loads, so the constants it reads must stay above it.
 */
import { capital } from '#core/kit/words';
import { sampleId } from '../kit/sample';
import { type SampleDrug, sampleDrugs } from './formulary';

/** Generic names with their ATC codes; what is missing has none in the list. */
const ATC = new Map(
  `
paracetamol N02BE01|ibuprofen M01AE01|diclofenac M01AB05|naproxen M01AE02|indometacin M01AB01|aspirin B01AC06
tramadol N02AX02|codeine R05DA04|morphine N02AA01|pethidine N02AB02|fentanyl N02AB03|naloxone V03AB15
amoxicillin J01CA04|amoxicillin-clavulanate J01CR02|ampicillin J01CA01|benzylpenicillin J01CE01
benzathine benzylpenicillin J01CE08|phenoxymethylpenicillin J01CE02|flucloxacillin J01CF05
piperacillin-tazobactam J01CR05|cefalexin J01DB01|cefazolin J01DB04|ceftriaxone J01DD04|cefotaxime J01DD01
ceftazidime J01DD02|cefepime J01DE01|meropenem J01DH02|gentamicin J01GB03|amikacin J01GB06|azithromycin J01FA10
erythromycin J01FA01|clarithromycin J01FA09|doxycycline J01AA02|ciprofloxacin J01MA02|levofloxacin J01MA12
moxifloxacin J01MA14|co-trimoxazole J01EE01|nitrofurantoin J01XE01|metronidazole J01XD01|tinidazole J01XD02
clindamycin J01FF01|chloramphenicol J01BA01|vancomycin J01XA01|linezolid J01XX08|rifampicin J04AB02|isoniazid J04AC01
ethambutol J04AK02|pyrazinamide J04AK01|bedaquiline J04AK05|dapsone J04BA02|clofazimine J04BA01
artemether-lumefantrine P01BF01|artesunate P01BE03|primaquine P01BA03|quinine P01BC01|chloroquine P01BA01
albendazole P02CA03|mebendazole P02CA01|ivermectin P02CF01|praziquantel P02BA01|fluconazole J02AC01|aciclovir J05AB01
oseltamivir J05AH02|entecavir J05AF10|amlodipine C08CA01|nifedipine C08CA05|verapamil C08DA01|enalapril C09AA02
lisinopril C09AA03|ramipril C09AA05|losartan C09CA01|atenolol C07AB03|bisoprolol C07AB07|carvedilol C07AG02
metoprolol C07AB02|propranolol C07AA05|labetalol C07AG01|hydralazine C02DB02|methyldopa C02AB01|furosemide C03CA01
hydrochlorothiazide C03AA03|spironolactone C03DA01|amiodarone C01BD01|digoxin C01AA05|adenosine C01EB10
atorvastatin C10AA05|simvastatin C10AA01|rosuvastatin C10AA07|warfarin B01AA03|heparin B01AB01|enoxaparin B01AB05
rivaroxaban B01AF01|clopidogrel B01AC04|tranexamic acid B02AA02|salbutamol R03AC02|ipratropium R03BB01
beclometasone R03BA01|budesonide R03BA02|montelukast R03DC03|prednisolone H02AB06|hydrocortisone H02AB09
dexamethasone H02AB02|adrenaline C01CA24|atropine A03BA01|noradrenaline C01CA03|dopamine C01CA04|loratadine R06AX13
cetirizine R06AE07|promethazine R06AD02|metformin A10BA02|gliclazide A10BB09|glibenclamide A10BB01
insulin soluble A10AB01|insulin isophane A10AC01|insulin biphasic A10AD01|insulin glargine A10AE04|levothyroxine H03AA01
carbimazole H03BB01|omeprazole A02BC01|ranitidine A02BA02|pantoprazole A02BC02|metoclopramide A03FA01
ondansetron A04AA01|loperamide A07DA03|lactulose A06AD11|bisacodyl A06AB02|ferrous sulfate B03AA07|folic acid B03BB01
diazepam N05BA01|lorazepam N05BA06|midazolam N05CD08|phenobarbital N03AA02|phenytoin N03AB02|carbamazepine N03AF01
sodium valproate N03AG01|amitriptyline N06AA09|fluoxetine N06AB03|sertraline N06AB06|haloperidol N05AD01
oxytocin H01BB02|ketamine N01AX03|propofol N01AX10|allopurinol M04AA01|colchicine M04AC01|methotrexate L04AX03`
    .trim()
    .split(/[|\n]/)
    .map(entry => [entry.slice(0, entry.lastIndexOf(' ')), entry.slice(entry.lastIndexOf(' ') + 1)]),
);

/**
 * Matches the beginning of a name, so piperacillin also covers piperacillin-tazobactam. The
 * pattern is in small letters and heeds case; names must be lowered before the test.
 */
const WATCH =
  /^(piperacillin|ceftriaxone|cefotaxime|ceftazidime|cefepime|meropenem|azithromycin|erythromycin|clarithromycin|ciprofloxacin|levofloxacin|moxifloxacin|vancomycin)/;
/**
 * Also tested from the beginning: the one word insulin covers soluble, isophane, biphasic and
 * glargine. No ATC code is needed for a match.
 */
const HIGH_ALERT =
  /^(insulin|heparin|enoxaparin|warfarin|morphine|fentanyl|pethidine|potassium chloride|methotrexate|magnesium sulfate|vincristine|digoxin)/;

/**
 * Gives a category to names whose code starts with J01 and undefined to the rest, rifampicin with
 * its J04 code included. Amoxicillin is in neither special case and becomes access, as would a J01
 * name newly added to ATC until WATCH lists it.
 */
const awareOf = (name: string, atcCode = ''): string | undefined => {
  if (!atcCode.startsWith('J01')) return undefined;
  if (name === 'linezolid') return 'reserve';
  return WATCH.test(name) ? 'watch' : 'access';
};

/**
 * The two optional fields are left out altogether when there is nothing to say, so they can be
 * spread over a drug without adding undefined values.
 */
export interface MedicineCodes {
  atcCode?: string;
  /**
   * access, watch or reserve.
   */
  awareCategory?: string;
  isHighAlert: boolean;
}

/**
 * Case does not matter, but the rest of the name must be exactly as in ATC. Ceftriaxone gives
 * J01DD04, watch and no high alert. Potassium chloride has no entry there, yet still comes back
 * with isHighAlert true.
 */
export function codesOf(genericName: string): MedicineCodes {
  const name = genericName.toLowerCase();
  // ATC's entries are cut at their last blank, so a name of several words, such as folic acid, is
  // one key.
  const atcCode = ATC.get(name);
  const awareCategory = awareOf(name, atcCode);
  return {
    ...(atcCode && { atcCode }),
    ...(awareCategory && { awareCategory }),
    isHighAlert: HIGH_ALERT.test(name),
  };
}

/** On the shelves of the linked pharmacy, but not on the hospital's own list yet. */
const NOT_LISTED = new Set(sampleDrugs.slice(-9).map(({ _id }) => _id));

/** The hospital's list of medicines, as it begins. */
export const listedDrugs = (): object[] =>
  sampleDrugs
    .filter(({ _id }) => !NOT_LISTED.has(_id))
    .map(drug => ({ ...drug, ...codesOf(drug.genericName) }));

export interface CatalogueEntry {
  /**
   * Made from name, strength and form, so it stays the same when other products are added.
   */
  id: string;
  /**
   * Numbered by place in the sorted catalogue: a product added in the middle moves the codes of
   * those after it.
   */
  code: string;
  genericName: string;
  strength: string;
  dosageForm: string;
  atcCode?: string;
  /**
   * A code from GROUP_CODES, found by testing the drug's class.
   */
  group: string;
  subgroup: string;
  /** Used nearly everywhere. */
  isCore: boolean;
}

/**
 * The first pattern that fits a drug's class decides, so the order of the rows counts where a
 * class fits two. Apart from the row for pain, the patterns heed case; that row's i flag is what
 * lets NSAIDs in, which would otherwise end up in other.
 */
const GROUPS: readonly [code: string, name: string, classes: RegExp][] = [
  [
    'infections',
    'Infections',
    /cillin|sporin|carbapenem|aminoglyco|macrolide|quinolone|tetracycline|sulfonamide|nitroimidazole|lincosamide|antibacterial|glycopeptide|oxazolidinone|urinary anti|tubercul|leprosy|antimalarial|anthelmintic|antifungal|antiviral|antiretroviral/,
  ],
  [
    'heart',
    'Heart and circulation',
    /blocker|inhibitor|diuretic|vasodilator|antihypert|arrhythm|glycoside|nitrate|statin|anticoag|platelet|clot|bleeding/,
  ],
  ['pain', 'Pain and anaesthesia', /analgesic|nsaid|opioid|anaesthet|relaxant|anticholinest|gout/i],
  ['mind', 'Nerves and mind', /benzodiaz|antiepilep|antidepress|antipsychot|antiparkinson|dementia|migraine/],
  ['breathing', 'Breathing and allergy', /bronchodil|xanthine|inhaled|leukotriene|antihistamine/],
  ['digestion', 'Digestion', /acid|antacid|sickness|spasmodic|diarrhoeal|laxative|fluids|minerals|vitamins/],
  ['hormones', 'Hormones and diabetes', /diabetes|insulin|thyroid|steroids|contracept|uterotonic/],
];

/** In the platform's catalogue, and in no list of the sample. */
const FURTHER = `
apixaban|anticoagulants|tablet 2.5 mg,5 mg
candesartan|angiotensin blockers|tablet 4 mg,8 mg,16 mg
cefuroxime|cephalosporins|tablet 250 mg,500 mg;injection 750 mg
dihydroartemisinin-piperaquine|antimalarials|tablet 40/320 mg
empagliflozin|diabetes medicines|tablet 10 mg,25 mg
escitalopram|antidepressants|tablet 10 mg,20 mg
esomeprazole|acid reducers|capsule 20 mg,40 mg
famotidine|acid reducers|tablet 20 mg,40 mg
fosfomycin|urinary antiseptics|granules 3 g
gabapentin|antiepileptics|capsule 100 mg,300 mg
glimepiride|diabetes medicines|tablet 1 mg,2 mg,4 mg
lamotrigine|antiepileptics|tablet 25 mg,50 mg,100 mg
meloxicam|NSAIDs|tablet 7.5 mg,15 mg
mirtazapine|antidepressants|tablet 15 mg,30 mg
olanzapine|antipsychotics|tablet 5 mg,10 mg
risperidone|antipsychotics|tablet 1 mg,2 mg
sitagliptin|diabetes medicines|tablet 50 mg,100 mg
telmisartan|angiotensin blockers|tablet 40 mg,80 mg
tiotropium|bronchodilators|inhaler 18 mcg
valsartan|angiotensin blockers|tablet 80 mg,160 mg`;

type Product = Pick<SampleDrug, 'genericName' | 'drugClass' | 'dosageForm' | 'strength'>;

/**
 * Each line holds name, class and products. Products are parted by semicolons, and the strengths
 * of one form by commas: "tablet 250 mg,500 mg;injection 750 mg" becomes three products.
 */
const further = FURTHER.trim()
  .split('\n')
  .flatMap((line): Product[] => {
    const [name = '', drugClass = '', products = ''] = line.split('|');
    return products.split(';').flatMap(product => {
      // The first digit parts the form from the strengths, so each product must contain one.
      // "tablet 40/320 mg" gives the form tablet and the single strength 40/320 mg.
      const at = product.search(/\d/);
      const dosageForm = product.slice(0, at).trim();
      const strengths = product.slice(at).split(',');
      return strengths.map(strength => ({
        genericName: capital(name),
        drugClass,
        dosageForm,
        strength: strength.trim(),
      }));
    });
  });

/**
 * Decides what counts as the same product, and also serves for sorting and for the id. The class
 * is not part of it: of two products that differ only there, the later one is kept, which is the
 * one from FURTHER.
 */
const keyOf = ({ genericName, strength, dosageForm }: Product) => `${genericName} ${strength} ${dosageForm}`;

/** The platform's catalogue of generic medicines, by name. */
export const catalogue: readonly CatalogueEntry[] = [
  ...new Map([...sampleDrugs, ...further].map(product => [keyOf(product), product])).values(),
]
  .sort((a, b) => keyOf(a).localeCompare(keyOf(b), 'en', { numeric: true }))
  .map((product, at) => {
    // at is the place after sorting, and the numeric comparison puts 5 mg before 10 mg. The first
    // product gets VC-1001. Every third place, beginning with the first, is never core, whatever
    // its code and form.
    const { genericName, strength, dosageForm, drugClass } = product;
    const { atcCode } = codesOf(genericName);
    return {
      id: sampleId('catalogue', keyOf(product)),
      code: `VC-${String(1001 + at)}`,
      genericName,
      strength,
      dosageForm,
      ...(atcCode && { atcCode }),
      group: GROUPS.find(([, , classes]) => classes.test(drugClass))?.[0] ?? 'other',
      subgroup: drugClass,
      isCore: atcCode !== undefined && /tablet|capsule|suspension|injection/.test(dosageForm) && at % 3 !== 0,
    };
  });

/**
 * A code outside GROUPS is not an error: other has its fixed name, and anything else comes back
 * through capital.
 */
export const groupName = (code: string): string =>
  GROUPS.find(([own]) => own === code)?.[1] ?? (code === 'other' ? 'Other medicines' : capital(code));
/**
 * Keeps the order of GROUPS and puts other last, the group given to a class that no pattern fits.
 */
export const GROUP_CODES: readonly string[] = [...GROUPS.map(([code]) => code), 'other'];
