/** A value that a test gives: its unit, what is usual, and what somebody has to be told of at once. */
export interface TestField {
  /**
   * The key under which a result stores this value, so it must be unique within its test. It is
   * result when the table names no value, and otherwise the label in lower case with underscores.
   */
  fieldName: string;
  /**
   * The reader below writes either number or text here. Text values are drawn from a few words and
   * get no flag.
   */
  fieldType: string;
  /**
   * The name of the value, or the name of the test where the table says just Result.
   */
  label: string;
  required: boolean;
  /**
   * Left out when the table has no unit or an empty one, so a number such as the INR has none.
   */
  unit?: string;
  /**
   * Each bound may be undefined on its own, and the whole range is missing when none is given.
   * Code that needs numbers has to bring its own defaults, because bilirubin of the newborn, for
   * example, has only a critical high.
   */
  referenceRange?: { low?: number; high?: number; criticalLow?: number; criticalHigh?: number };
}

export interface TestDefinition {
  /**
   * Identifies the test in TESTS and goes into the ids of catalogue entries, so it has to be
   * unique across the departments and not just within one.
   */
  code: string;
  name: string;
  /**
   * Written in lower case, the form in which the container is looked up for a collected sample.
   */
  sampleType: string;
  price: number;
  /**
   * The turnaround time, which the catalogue passes on as turnaroundTimeHours.
   */
  hours: number;
  /**
   * Keeps the order of the table. The controls rely on the first one.
   */
  fields: TestField[];
}

// Code | name | sample | price | hours | then for each value: label, unit, low, high, critical low, critical high.
const HAEMATOLOGY = `
FBC|Full blood count|blood|25|2|Haemoglobin,g/dL,11.5,16.5,7,20|White blood cells,x10^9/L,4,11,1,50|Platelets,x10^9/L,150,400,20,1000
ESR|Erythrocyte sedimentation rate|blood|12|3|Result,mm/h,0,20
PT|Prothrombin time|plasma|30|3|Result,s,11,14,,40
INR|International normalised ratio|plasma|30|3|Result,,0.8,1.2,,5
APTT|Activated partial thromboplastin time|plasma|30|3|Result,s,25,37,,100
FIB|Fibrinogen|plasma|35|4|Result,g/L,2,4,1
DDIM|D-dimer|plasma|45|3|Result,mg/L,0,0.5
RETIC|Reticulocyte count|blood|18|4|Result,%,0.5,2.5
MALF|Malaria film|blood|15|2|Result
MALR|Malaria rapid test|blood|10|1|Result
SICK|Sickling test|blood|15|4|Result
HBEL|Haemoglobin electrophoresis|blood|60|72|Result
G6PD|G6PD screen|blood|40|24|Result,U/g Hb,7,20
BFILM|Blood film examination|blood|22|6|Result
HB|Haemoglobin|blood|10|1|Result,g/dL,11.5,16.5,7,20
HCT|Haematocrit|blood|10|1|Result,%,35,50,20,60
BT|Bleeding time|blood|10|1|Result,min,2,7
COOMBD|Direct antiglobulin test|blood|25|4|Result
FERR|Ferritin|serum|40|24|Result,µg/L,15,200
B12|Vitamin B12|serum|45|24|Result,pmol/L,140,650
FOL|Folate|serum|40|24|Result,nmol/L,7,40`;

/**
 * Bounds count by position, so a gap must keep its comma: 60,110,,354 for creatinine means no
 * critical low and a critical high of 354. A comma in the name of a test, as in that for newborn
 * bilirubin, does no harm, since names are separated by bars.
 */
const CHEMISTRY = `
UE|Urea and electrolytes|serum|35|2|Sodium,mmol/L,135,145,120,160|Potassium,mmol/L,3.5,5.1,2.5,6|Creatinine,µmol/L,60,110,,354|Urea,mmol/L,2.5,7.8,,30
K|Potassium|serum|12|1|Result,mmol/L,3.5,5,2.5,6
NA|Sodium|serum|12|1|Result,mmol/L,135,145,120,160
CL|Chloride|serum|12|1|Result,mmol/L,98,107,80,120
HCO3|Bicarbonate|serum|12|1|Result,mmol/L,22,29,10,40
UREA|Urea|serum|12|1|Result,mmol/L,2.5,7.8,,30
CREA|Creatinine|serum|12|1|Result,µmol/L,60,110,,354
GLU|Glucose|plasma|10|1|Result,mmol/L,3.9,7.8,2.5,25
LFT|Liver function tests|serum|45|3|Bilirubin,µmol/L,3,21,,300|ALT,U/L,7,56,,1000|ALP,U/L,40,130|Albumin,g/L,35,50,15
HBA1C|Glycated haemoglobin|blood|40|24|Result,%,4,5.6
CA|Calcium|serum|15|2|Result,mmol/L,2.15,2.6,1.8,3.2
MG|Magnesium|serum|15|2|Result,mmol/L,0.7,1,0.4,2
PO4|Phosphate|serum|15|2|Result,mmol/L,0.8,1.5,0.3
BILN|Bilirubin, newborn|serum|15|1|Result,µmol/L,,,,300
ALT|Alanine aminotransferase|serum|14|2|Result,U/L,7,56,,1000
AST|Aspartate aminotransferase|serum|14|2|Result,U/L,10,40,,1000
ALP|Alkaline phosphatase|serum|14|2|Result,U/L,40,130
GGT|Gamma-glutamyl transferase|serum|14|2|Result,U/L,8,60
ALB|Albumin|serum|12|2|Result,g/L,35,50,15
TP|Total protein|serum|12|2|Result,g/L,60,80
AMY|Amylase|serum|20|2|Result,U/L,30,110,,500
LIP|Lipase|serum|25|2|Result,U/L,13,60,,600
CK|Creatine kinase|serum|20|2|Result,U/L,30,200,,5000
TROP|Troponin I|serum|50|1|Result,ng/L,0,34,,100
CRP|C-reactive protein|serum|18|2|Result,mg/L,0,5
PCT|Procalcitonin|serum|60|2|Result,µg/L,0,0.5,,10
LACT|Lactate|plasma|25|1|Result,mmol/L,,,,4
AMMO|Ammonia|plasma|35|1|Result,µmol/L,11,32,,100
LDH|Lactate dehydrogenase|serum|16|2|Result,U/L,125,220
URIC|Uric acid|serum|14|2|Result,mmol/L,0.2,0.42
LIPID|Lipid profile|serum|40|4|Total cholesterol,mmol/L,0,5.2|HDL cholesterol,mmol/L,1,2.5|Triglycerides,mmol/L,0,1.7,,11
CHOL|Total cholesterol|serum|14|2|Result,mmol/L,0,5.2
TRIG|Triglycerides|serum|14|2|Result,mmol/L,0,1.7,,11
ABG|Blood gases|blood|45|1|pH,,7.35,7.45,7.2,7.6|pCO2,kPa,4.7,6,2.7,9.3|pO2,kPa,10.6,13.3,5.3
IRON|Iron|serum|20|4|Result,µmol/L,10,30
TIBC|Iron binding capacity|serum|20|4|Result,µmol/L,45,72
TSH|Thyroid stimulating hormone|serum|35|24|Result,mIU/L,0.4,4
FT4|Free thyroxine|serum|35|24|Result,pmol/L,10,22
FT3|Free triiodothyronine|serum|35|24|Result,pmol/L,3.1,6.8
CORT|Cortisol, morning|serum|40|24|Result,nmol/L,140,690,80
PSA|Prostate specific antigen|serum|40|24|Result,µg/L,0,4
AFP|Alpha-fetoprotein|serum|40|24|Result,µg/L,0,10
CEA|Carcinoembryonic antigen|serum|40|24|Result,µg/L,0,5
HCG|Beta-hCG|serum|30|3|Result,IU/L
DIGO|Digoxin level|serum|45|4|Result,µg/L,0.5,2,,2.5
GENT|Gentamicin level|serum|45|4|Result,mg/L,,2,,12
VANC|Vancomycin level|serum|45|4|Result,mg/L,10,20,,40
PHEN|Phenytoin level|serum|45|4|Result,mg/L,10,20,,30
LITH|Lithium level|serum|40|4|Result,mmol/L,0.6,1,,1.5
PARA|Paracetamol level|serum|40|1|Result,mg/L,,,,25
UPRO|Protein in urine|urine|12|2|Result,g/L,0,0.15
UACR|Albumin to creatinine ratio|urine|25|4|Result,mg/mmol,0,3
UELEC|Electrolytes in urine|urine|25|4|Result
CSFG|Glucose in cerebrospinal fluid|csf|15|1|Result,mmol/L,2.2,3.9,1.1
CSFP|Protein in cerebrospinal fluid|csf|15|1|Result,g/L,0.15,0.45,,2
OGTT|Glucose tolerance, two hours|plasma|30|4|Result,mmol/L,3.9,7.8,2.5,25
VITD|Vitamin D|serum|50|48|Result,nmol/L,50,125
OSM|Osmolality|serum|25|3|Result,mmol/kg,275,295,250,330
COHB|Carboxyhaemoglobin|blood|25|1|Result,%,0,3,,20`;

/**
 * A bare Result has no unit column and so becomes a text value. The viral load of HIV has a high
 * bound alone, and those of hepatitis B and C have a unit but no range, which still makes them
 * numbers.
 */
const MICROBIOLOGY = `
MCS|Urine microscopy and culture|urine|30|48|Result
BC|Blood culture|blood|60|120|Result
MTB|Tuberculosis, molecular|sputum|55|24|Result
AFB|Sputum for acid-fast bacilli|sputum|20|24|Result
MTBC|Tuberculosis culture|sputum|80|1000|Result
CSFM|Cerebrospinal fluid microscopy and culture|csf|45|72|Result
WOUND|Wound swab culture|swab|30|72|Result
THROAT|Throat swab culture|swab|28|48|Result
HVS|High vaginal swab|swab|28|48|Result
STOOL|Stool microscopy|stool|18|4|Result
STCUL|Stool culture|stool|35|72|Result
CDIFF|Clostridioides difficile toxin|stool|50|24|Result
GRAM|Gram stain|swab|12|1|Result
STI_GC_CULTURE|Gonorrhoea culture|swab|30|72|Result
STI_DARKFIELD|Dark field microscopy|swab|18|1|Result
STI_WET_MOUNT|Wet mount|swab|10|1|Result
STI_WHIFF|Whiff test|swab|8|1|Result
STI_DONOVANOSIS|Donovan bodies, smear|swab|15|4|Result
GENEXPERT|GeneXpert MTB/RIF|sputum|55|24|Result
TB_LAM|TB LAM|urine|15|1|Result
KOH|Fungal microscopy|swab|12|4|Result
FUNG|Fungal culture|swab|40|500|Result
NGPCR|Gonorrhoea, molecular|swab|50|24|Result
CTPCR|Chlamydia, molecular|swab|50|24|Result
COVID|SARS-CoV-2, molecular|swab|50|12|Result
FLU|Influenza A and B|swab|45|12|Result
RSV|Respiratory syncytial virus|swab|45|12|Result
HIVVL|HIV viral load|plasma|90|72|Result,copies/mL,,50
HBVDNA|Hepatitis B DNA|plasma|95|72|Result,IU/mL
HCVRNA|Hepatitis C RNA|plasma|95|72|Result,IU/mL
URIN|Urinalysis|urine|10|1|Result
FLUIDM|Fluid microscopy and culture|fluid|45|72|Result
CRYPTO|Cryptococcal antigen|serum|40|4|Result
LEPT|Leptospira antibody|serum|40|24|Result
SCAB|Skin scraping|tissue|15|2|Result
CATH|Catheter tip culture|other|30|72|Result
MRSA|MRSA screen|swab|25|48|Result`;

/**
 * The surface antibody of hepatitis B has a low bound of 10 and no high one, so a reader of ranges
 * cannot count on both being there.
 */
const SEROLOGY = `
HIV|HIV antibody|serum|20|2|Result
HBSAG|Hepatitis B surface antigen|serum|20|2|Result
HBSAB|Hepatitis B surface antibody|serum|22|24|Result,IU/L,10
HBCAB|Hepatitis B core antibody|serum|22|24|Result
HCV|Hepatitis C antibody|serum|25|2|Result
HAV|Hepatitis A antibody|serum|25|24|Result
SYPH|Syphilis antibody|serum|18|2|Result
RPR|Rapid plasma reagin (RPR) titre|serum|18|2|Result
TPHA|TPHA|serum|18|2|Result
STI_HIV_SYPH_DUO|HIV and syphilis rapid test|blood|20|1|Result
CD4|CD4 count|blood|40|24|Result,cells/µL,500,1500
TYPH|Typhoid antibody|serum|18|4|Result
DENG|Dengue antigen and antibody|serum|35|2|Result
CHIK|Chikungunya antibody|serum|35|24|Result
BRUC|Brucella antibody|serum|30|24|Result
RF|Rheumatoid factor|serum|20|24|Result,IU/mL,0,14
ANA|Antinuclear antibody|serum|35|48|Result
ASOT|Antistreptolysin O|serum|20|24|Result,IU/mL,0,200
TOXO|Toxoplasma antibody|serum|35|24|Result
RUB|Rubella antibody|serum|30|24|Result
CMV|Cytomegalovirus antibody|serum|35|24|Result
EBV|Epstein-Barr antibody|serum|35|24|Result
HPYL|Helicobacter pylori antigen|stool|30|24|Result
MEAS|Measles antibody|serum|30|24|Result
PREG|Pregnancy test|urine|8|1|Result
C3|Complement C3|serum|30|48|Result,g/L,0.9,1.8
C4|Complement C4|serum|30|48|Result,g/L,0.1,0.4
IGE|Immunoglobulin E|serum|35|48|Result,kU/L,0,100`;

const BLOOD_BANK = `
GRP|Blood group|blood|15|1|Result
XM|Crossmatch|blood|35|2|Result
ABSC|Antibody screen|blood|25|2|Result
ABID|Antibody identification|blood|60|24|Result
KLEI|Kleihauer test|blood|35|4|Result,%,0,0.5`;

/**
 * A column that is missing and one that is empty both give undefined. Without the check an empty
 * column would turn into 0, since Number of an empty text is 0, and would pass for a real bound; a
 * written 0 stays 0.
 */
const numberOf = (text = '') => (text === '' ? undefined : Number(text));

/**
 * Reads one value of a test. From White blood cells,x10^9/L,4,11,1,50 it makes the field
 * white_blood_cells, a number with the usual range 4 to 11 and the critical limits 1 and 50.
 */
function fieldOf(text: string, test: string): TestField {
  // Splitting at each comma means that neither a label nor a unit may contain one, or the bounds
  // would slide out of place. Columns left off at the end come out undefined.
  const [label = '', unit, low, high, criticalLow, criticalHigh] = text.split(',');
  const range = {
    low: numberOf(low),
    high: numberOf(high),
    criticalLow: numberOf(criticalLow),
    criticalHigh: numberOf(criticalHigh),
  };
  // Result is a marker for a test with a single value, not a label to show. It must be spelled
  // exactly so.
  const isOnly = label === 'Result';
  // A missing unit column means text, while an empty one means a number without a unit. That is
  // why the INR is written Result,,0.8,1.2,,5: dropping the empty column would make 0.8 its unit.
  return {
    fieldName: isOnly ? 'result' : label.toLowerCase().replace(/\W+/g, '_'),
    fieldType: unit === undefined ? 'text' : 'number',
    label: isOnly ? test : label,
    required: true,
    ...(unit && { unit }),
    ...(Object.values(range).some(value => value !== undefined) && { referenceRange: range }),
  };
}

/**
 * The trim removes the line break with which each table starts, which would otherwise be read as a
 * test with an empty code. A blank line in the middle is not skipped and would become such a test,
 * with NaN for price and hours.
 */
const readTests = (lines: string): TestDefinition[] =>
  lines
    .trim()
    .split('\n')
    .map(line => {
      // Whatever follows the fifth column is a value of its own, so the full blood count yields
      // three fields and the malaria film one.
      const [code = '', name = '', sampleType = '', price, hours, ...fields] = line.split('|');
      return {
        code,
        name,
        sampleType,
        price: Number(price),
        hours: Number(hours),
        fields: fields.map(field => fieldOf(field, name)),
      };
    });

/** What each department of the sample laboratory runs. */
export const TESTS_OF: Record<string, TestDefinition[]> = {
  HAEM: readTests(HAEMATOLOGY),
  CHEM: readTests(CHEMISTRY),
  MICRO: readTests(MICROBIOLOGY),
  SERO: readTests(SEROLOGY),
  BB: readTests(BLOOD_BANK),
};

/**
 * Looks up a test by code without knowing its department. If a code stood in two tables the later
 * definition would win here, while TESTS_OF would keep both.
 */
export const TESTS = new Map(
  Object.values(TESTS_OF)
    .flat()
    .map(test => [test.code, test]),
);
