/** The diagnoses that a hospital in the Pacific codes most, by their ICD-10 codes. */
const TEXT = `
A01.0 Typhoid fever
A02.0 Salmonella enteritis
A03.9 Shigellosis, unspecified
A06.0 Acute amoebic dysentery
A09 Gastroenteritis and colitis of infectious origin
A15.0 Tuberculosis of lung, confirmed by sputum microscopy
A16.2 Tuberculosis of lung, without bacteriological confirmation
A17.0 Tuberculous meningitis
A18.2 Tuberculous peripheral lymphadenopathy
A30.9 Leprosy, unspecified
A33 Tetanus neonatorum
A35 Other tetanus
A37.9 Whooping cough, unspecified
A39.0 Meningococcal meningitis
A41.9 Sepsis, unspecified
A46 Erysipelas
A53.9 Syphilis, unspecified
A54.9 Gonococcal infection, unspecified
A56.8 Sexually transmitted chlamydial infection
A66.9 Yaws, unspecified
A69.2 Lyme disease
A90 Dengue fever
A91 Dengue haemorrhagic fever
A92.0 Chikungunya virus disease
B01.9 Varicella without complication
B02.9 Zoster without complication
B05.9 Measles without complication
B06.9 Rubella without complication
B15.9 Hepatitis A without hepatic coma
B16.9 Acute hepatitis B without delta-agent
B18.1 Chronic viral hepatitis B
B20 HIV disease resulting in infectious and parasitic diseases
B24 Unspecified human immunodeficiency virus disease
B35.4 Tinea corporis
B37.0 Candidal stomatitis
B50.0 Plasmodium falciparum malaria with cerebral complications
B50.9 Plasmodium falciparum malaria, unspecified
B51.9 Plasmodium vivax malaria without complication
B54 Malaria, unspecified
B74.9 Filariasis, unspecified
B77.9 Ascariasis, unspecified
B86 Scabies
C06.9 Malignant neoplasm of mouth, unspecified
C16.9 Malignant neoplasm of stomach, unspecified
C18.9 Malignant neoplasm of colon, unspecified
C22.0 Liver cell carcinoma
C34.9 Malignant neoplasm of bronchus or lung, unspecified
C50.9 Malignant neoplasm of breast, unspecified
C53.9 Malignant neoplasm of cervix uteri, unspecified
C61 Malignant neoplasm of prostate
C91.0 Acute lymphoblastic leukaemia
D50.9 Iron deficiency anaemia, unspecified
D56.9 Thalassaemia, unspecified
D57.1 Sickle-cell anaemia without crisis
D64.9 Anaemia, unspecified
E03.9 Hypothyroidism, unspecified
E05.9 Thyrotoxicosis, unspecified
E10.9 Type 1 diabetes mellitus without complications
E11.5 Type 2 diabetes mellitus with peripheral circulatory complications
E11.9 Type 2 diabetes mellitus without complications
E16.2 Hypoglycaemia, unspecified
E43 Unspecified severe protein-energy malnutrition
E46 Unspecified protein-energy malnutrition
E66.9 Obesity, unspecified
E78.5 Hyperlipidaemia, unspecified
E86 Volume depletion
E87.6 Hypokalaemia
F10.2 Alcohol dependence syndrome
F20.9 Schizophrenia, unspecified
F32.9 Depressive episode, unspecified
F41.1 Generalized anxiety disorder
F41.9 Anxiety disorder, unspecified
G00.9 Bacterial meningitis, unspecified
G20 Parkinson disease
G40.9 Epilepsy, unspecified
G43.9 Migraine, unspecified
G45.9 Transient cerebral ischaemic attack, unspecified
G51.0 Bell palsy
H10.9 Conjunctivitis, unspecified
H25.9 Senile cataract, unspecified
H40.9 Glaucoma, unspecified
H52.1 Myopia
H65.9 Nonsuppurative otitis media, unspecified
H66.9 Otitis media, unspecified
I05.0 Mitral stenosis
I09.9 Rheumatic heart disease, unspecified
I10 Essential (primary) hypertension
I11.9 Hypertensive heart disease without heart failure
I20.9 Angina pectoris, unspecified
I21.9 Acute myocardial infarction, unspecified
I25.9 Chronic ischaemic heart disease, unspecified
I26.9 Pulmonary embolism without acute cor pulmonale
I48.9 Atrial fibrillation and atrial flutter, unspecified
I50.9 Heart failure, unspecified
I63.9 Cerebral infarction, unspecified
I64 Stroke, not specified as haemorrhage or infarction
I80.2 Deep vein thrombosis of the leg
I83.9 Varicose veins of lower extremities
I84.9 Haemorrhoids, unspecified
J00 Acute nasopharyngitis
J02.9 Acute pharyngitis, unspecified
J03.9 Acute tonsillitis, unspecified
J06.9 Acute upper respiratory infection, unspecified
J10.1 Influenza with other respiratory manifestations
J18.0 Bronchopneumonia, unspecified
J18.9 Pneumonia, unspecified
J20.9 Acute bronchitis, unspecified
J21.9 Acute bronchiolitis, unspecified
J44.1 Chronic obstructive pulmonary disease with acute exacerbation
J44.9 Chronic obstructive pulmonary disease, unspecified
J45.0 Predominantly allergic asthma
J45.9 Asthma, unspecified
J46 Status asthmaticus
J90 Pleural effusion
J93.9 Pneumothorax, unspecified
K02.9 Dental caries, unspecified
K04.7 Periapical abscess without sinus
K21.9 Gastro-oesophageal reflux disease
K25.9 Gastric ulcer, unspecified
K29.7 Gastritis, unspecified
K30 Dyspepsia
K35.8 Acute appendicitis, other and unspecified
K40.9 Inguinal hernia without obstruction or gangrene
K52.9 Noninfective gastroenteritis and colitis, unspecified
K56.6 Intestinal obstruction, unspecified
K59.0 Constipation
K70.3 Alcoholic cirrhosis of liver
K74.6 Cirrhosis of liver, unspecified
K80.2 Calculus of gallbladder without cholecystitis
K81.0 Acute cholecystitis
K85.9 Acute pancreatitis, unspecified
K92.2 Gastrointestinal haemorrhage, unspecified
L01.0 Impetigo
L02.9 Cutaneous abscess, furuncle and carbuncle, unspecified
L03.9 Cellulitis, unspecified
L20.9 Atopic dermatitis, unspecified
L40.9 Psoriasis, unspecified
L50.9 Urticaria, unspecified
L89.9 Pressure ulcer, unspecified
M06.9 Rheumatoid arthritis, unspecified
M10.9 Gout, unspecified
M16.9 Coxarthrosis, unspecified
M17.9 Gonarthrosis, unspecified
M32.9 Systemic lupus erythematosus, unspecified
M54.5 Low back pain
M60.0 Infective myositis
M86.9 Osteomyelitis, unspecified
N04.9 Nephrotic syndrome, unspecified
N10 Acute tubulo-interstitial nephritis
N17.9 Acute renal failure, unspecified
N18.3 Chronic kidney disease, stage 3
N18.5 Chronic kidney disease, stage 5
N20.0 Calculus of kidney
N30.9 Cystitis, unspecified
N39.0 Urinary tract infection, site not specified
N40 Hyperplasia of prostate
N73.9 Female pelvic inflammatory disease, unspecified
N92.0 Excessive and frequent menstruation with regular cycle
O00.9 Ectopic pregnancy, unspecified
O03.9 Spontaneous abortion, complete, without complication
O14.9 Pre-eclampsia, unspecified
O15.9 Eclampsia, unspecified as to time period
O21.0 Mild hyperemesis gravidarum
O24.4 Diabetes mellitus arising in pregnancy
O42.9 Premature rupture of membranes, unspecified
O47.9 False labour, unspecified
O60.1 Preterm labour with preterm delivery
O72.1 Other immediate postpartum haemorrhage
O80 Single spontaneous delivery
O82 Single delivery by caesarean section
O85 Puerperal sepsis
P07.1 Other low birth weight
P07.3 Other preterm infants
P21.9 Birth asphyxia, unspecified
P22.0 Respiratory distress syndrome of newborn
P36.9 Bacterial sepsis of newborn, unspecified
P59.9 Neonatal jaundice, unspecified
Q21.0 Ventricular septal defect
Q35.9 Cleft palate, unspecified
Q66.0 Talipes equinovarus
Q90.9 Down syndrome, unspecified
R05 Cough
R07.4 Chest pain, unspecified
R10.4 Other and unspecified abdominal pain
R11 Nausea and vomiting
R42 Dizziness and giddiness
R50.9 Fever, unspecified
R51 Headache
R55 Syncope and collapse
R56.8 Other and unspecified convulsions
S00.9 Superficial injury of head, part unspecified
S01.9 Open wound of head, part unspecified
S06.0 Concussion
S06.9 Intracranial injury, unspecified
S22.3 Fracture of rib
S42.0 Fracture of clavicle
S42.3 Fracture of shaft of humerus
S52.5 Fracture of lower end of radius
S61.9 Open wound of wrist and hand part, part unspecified
S72.0 Fracture of neck of femur
S72.3 Fracture of shaft of femur
S82.2 Fracture of shaft of tibia
S82.6 Fracture of lateral malleolus
S93.4 Sprain and strain of ankle
T14.1 Open wound of unspecified body region
T20.3 Burn of third degree of head and neck
T30.0 Burn of unspecified body region, unspecified degree
T63.0 Toxic effect of snake venom
T78.2 Anaphylactic shock, unspecified
T78.4 Allergy, unspecified
Z00.0 General medical examination
Z23.9 Need for immunization, unspecified
Z30.9 Contraceptive management, unspecified
Z34.9 Supervision of normal pregnancy, unspecified
Z38.0 Singleton, born in hospital
`;

/**
 * One line of the text above, cut in two at its first blank. Both parts are kept as written, so
 * the display text holds its commas, brackets and qualifiers such as 'unspecified'.
 */
export interface Icd10Entry {
  /**
   * Either a bare category such as I10 or one with a decimal such as J18.9. Whoever compares it
   * with a guideline's icdCode has to allow for that: J18.9 is not equal to J18, though it starts
   * with it.
   */
  code: string;
  display: string;
}

/**
 * Built once, when the module loads, and then shared by everyone who imports it, in the order of
 * the text. The type stops callers from adding, removing or sorting entries in place, but not from
 * changing the fields of a single entry, which all other users would see. The trim is needed
 * because the text begins and ends with a line break; without it the list would open and close
 * with an entry whose code and display are both empty.
 */
export const ICD10: readonly Icd10Entry[] = TEXT.trim()
  .split('\n')
  .map(line => {
    // Only the first blank separates, as most names contain blanks themselves. In 'A15.0
    // Tuberculosis of lung, confirmed by sputum microscopy' it is found at 5, so the code is the
    // first five characters and the name starts at 6. Splitting at every blank would break the
    // name into words.
    const blank = line.indexOf(' ');
    // Each line needs a code, exactly one blank and a name. With no blank the position is -1, and
    // a lone 'R05' would turn into the code 'R0' with the display 'R05'; a second blank would stay
    // at the front of the name. Nothing here checks for either, nor for a code that is listed
    // twice, so take care when adding lines.
    return { code: line.slice(0, blank), display: line.slice(blank + 1) };
  });
