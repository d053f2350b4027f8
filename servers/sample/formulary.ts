/*
 * Turns two text tables, one of medicines and a short one of vaccines, into drug records for the
 * harbour facility. All of it is worked out once, when the module loads. productsOf reads a line
 * and makes a record for every strength of every form, with standingOf deciding the formulary
 * position. Identifiers, prices and stock follow from name, form and strength, so the same table
 * gives the same records each time. Some tablets and capsules are then copied under a second
 * brand. The vaccines pass through the same reader but are exported apart, with stock that follows
 * their place in the list.
 */
import { capital } from '#core/kit/words';
import { sampleId } from '../kit/sample';
import { harbour } from './facilities';

/**
 * Medicines of a district hospital: name | class | use | products by form | brand | standing. A standing is
 * "R" (restricted, with who approves), "W" (restricted, only a warning) or "N" (not on the formulary).
 */
const MEDICINES = `
paracetamol|analgesics|pain, fever|tablet 500 mg;suspension 120 mg/5 mL,250 mg/5 mL;suppository 125 mg,250 mg;injection 10 mg/mL|Panadol
ibuprofen|NSAIDs|pain, inflammation|tablet 200 mg,400 mg;suspension 100 mg/5 mL|Brufen
diclofenac|NSAIDs|pain, inflammation|tablet 25 mg,50 mg;injection 25 mg/mL;gel 1%|Voltaren
naproxen|NSAIDs|joint pain|tablet 250 mg,500 mg|Naprosyn
indometacin|NSAIDs|gout, joint pain|capsule 25 mg,50 mg|
aspirin|NSAIDs|heart attack, stroke|tablet 75 mg,100 mg,300 mg|Disprin
tramadol|opioids|moderate pain|capsule 50 mg;injection 50 mg/mL|Tramal
codeine|opioids|pain, cough|tablet 15 mg,30 mg|
morphine|opioids|severe pain|tablet 10 mg;oral solution 10 mg/5 mL;injection 10 mg/mL|
morphine|opioids|severe pain|extended-release tablet 30 mg|MS Contin
pethidine|opioids|severe pain|injection 50 mg/mL,100 mg/mL|
fentanyl|opioids|severe pain, anaesthesia|injection 50 mcg/mL;patch 25 mcg/h|Durogesic|R Anaesthesia
naloxone|opioid antagonists|opioid overdose|injection 400 mcg/mL|
amoxicillin|penicillins|infection|capsule 250 mg,500 mg;suspension 125 mg/5 mL,250 mg/5 mL|Amoxil
amoxicillin-clavulanate|penicillins|infection|tablet 625 mg;suspension 228 mg/5 mL;injection 1.2 g|Augmentin
ampicillin|penicillins|infection|injection 500 mg,1 g|
benzylpenicillin|penicillins|infection|injection 600 mg,3 g|Crystapen
benzathine benzylpenicillin|penicillins|syphilis, rheumatic fever|injection 900 mg,1.8 g|Extencilline
phenoxymethylpenicillin|penicillins|throat infection|tablet 250 mg,500 mg;suspension 125 mg/5 mL|
flucloxacillin|penicillins|skin infection|capsule 250 mg,500 mg;injection 500 mg,1 g|Flopen
piperacillin-tazobactam|penicillins|severe infection|injection 4.5 g|Tazocin|R Infectious Diseases
cefalexin|cephalosporins|infection|capsule 250 mg,500 mg;suspension 125 mg/5 mL|Keflex
cefazolin|cephalosporins|before operations|injection 500 mg,1 g|
ceftriaxone|cephalosporins|severe infection|injection 250 mg,1 g,2 g|Rocephin
cefotaxime|cephalosporins|infection of newborns|injection 500 mg,1 g|
ceftazidime|cephalosporins|severe infection|injection 1 g,2 g|Fortum|R Infectious Diseases
cefepime|cephalosporins|severe infection|injection 1 g,2 g||R Infectious Diseases
meropenem|carbapenems|resistant infection|injection 500 mg,1 g|Merrem|R Infectious Diseases
gentamicin|aminoglycosides|severe infection|injection 10 mg/mL,40 mg/mL;eye drops 0.3%|
amikacin|aminoglycosides|resistant infection|injection 250 mg/mL|Amikin|R Infectious Diseases
azithromycin|macrolides|chest infection|tablet 250 mg,500 mg;suspension 200 mg/5 mL|Zithromax
erythromycin|macrolides|infection|tablet 250 mg,500 mg;suspension 125 mg/5 mL|
clarithromycin|macrolides|chest infection, ulcer|tablet 250 mg,500 mg|Klacid
doxycycline|tetracyclines|chest infection, malaria|capsule 50 mg,100 mg|Vibramycin
ciprofloxacin|quinolones|urinary infection|tablet 250 mg,500 mg;injection 2 mg/mL;eye drops 0.3%|Ciproxin
levofloxacin|quinolones|resistant tuberculosis|tablet 250 mg,500 mg|Tavanic|R Tuberculosis Programme
moxifloxacin|quinolones|resistant tuberculosis|tablet 400 mg|Avelox|R Tuberculosis Programme
co-trimoxazole|sulfonamides|infection, prevention in HIV|tablet 480 mg,960 mg;suspension 240 mg/5 mL|Bactrim
nitrofurantoin|urinary antiseptics|urinary infection|capsule 50 mg,100 mg|Macrodantin
metronidazole|nitroimidazoles|infection of the bowel|tablet 200 mg,400 mg;suspension 200 mg/5 mL;injection 5 mg/mL|Flagyl
tinidazole|nitroimidazoles|giardia, amoebae|tablet 500 mg|
clindamycin|lincosamides|infection of skin and bone|capsule 150 mg,300 mg;injection 150 mg/mL|Dalacin
chloramphenicol|antibacterials|meningitis, typhoid|capsule 250 mg;injection 1 g;eye ointment 1%|
vancomycin|glycopeptides|resistant infection|injection 500 mg,1 g|Vancocin|R Infectious Diseases
linezolid|oxazolidinones|resistant infection|tablet 600 mg|Zyvox|R Infectious Diseases
rifampicin|tuberculosis medicines|tuberculosis, leprosy|capsule 150 mg,300 mg|Rifadin
isoniazid|tuberculosis medicines|tuberculosis|tablet 100 mg,300 mg|
ethambutol|tuberculosis medicines|tuberculosis|tablet 100 mg,400 mg|
pyrazinamide|tuberculosis medicines|tuberculosis|tablet 400 mg,500 mg|
rifampicin-isoniazid|tuberculosis medicines|tuberculosis|tablet 75/50 mg,150/75 mg|
bedaquiline|tuberculosis medicines|resistant tuberculosis|tablet 20 mg,100 mg|Sirturo|R Tuberculosis Programme
clofazimine|leprosy medicines|leprosy|capsule 50 mg,100 mg|
dapsone|leprosy medicines|leprosy|tablet 50 mg,100 mg|
artemether-lumefantrine|antimalarials|malaria|tablet 20/120 mg,80/480 mg|Coartem
artesunate|antimalarials|severe malaria|injection 60 mg,120 mg;suppository 100 mg|
primaquine|antimalarials|malaria that returns|tablet 7.5 mg,15 mg|
quinine|antimalarials|malaria|tablet 300 mg;injection 300 mg/mL|
chloroquine|antimalarials|malaria|tablet 150 mg|
sulfadoxine-pyrimethamine|antimalarials|malaria in pregnancy|tablet 500/25 mg|Fansidar
albendazole|anthelmintics|worms|tablet 200 mg,400 mg|Zentel
mebendazole|anthelmintics|worms|tablet 100 mg,500 mg|Vermox
ivermectin|anthelmintics|scabies, filariasis|tablet 3 mg,6 mg|Stromectol
diethylcarbamazine|anthelmintics|filariasis|tablet 50 mg,100 mg|
praziquantel|anthelmintics|flukes, tapeworms|tablet 600 mg|Biltricide
fluconazole|antifungals|thrush, cryptococcus|capsule 150 mg,200 mg;injection 2 mg/mL|Diflucan
griseofulvin|antifungals|ringworm|tablet 125 mg,500 mg|
nystatin|antifungals|thrush|oral drops 100000 units/mL;pessary 100000 units|
clotrimazole|antifungals|fungal skin infection|cream 1%;pessary 100 mg,500 mg|Canesten
liposomal amphotericin B|antifungals|severe fungal infection|injection 50 mg|AmBisome|R Infectious Diseases
aciclovir|antivirals|herpes|tablet 200 mg,400 mg;cream 5%;injection 250 mg|Zovirax
oseltamivir|antivirals|influenza|capsule 30 mg,75 mg|Tamiflu|W
tenofovir-lamivudine-dolutegravir|antiretrovirals|HIV|tablet 300/300/50 mg||R HIV Clinic
abacavir-lamivudine|antiretrovirals|HIV of children|tablet 120/60 mg,600/300 mg||R HIV Clinic
zidovudine|antiretrovirals|HIV of newborns|oral solution 50 mg/5 mL;tablet 300 mg||R HIV Clinic
nevirapine|antiretrovirals|HIV of newborns|oral solution 50 mg/5 mL;tablet 200 mg||R HIV Clinic
entecavir|antivirals|hepatitis B|tablet 0.5 mg,1 mg|Baraclude|R Gastroenterology
amlodipine|calcium channel blockers|high blood pressure|tablet 5 mg,10 mg|Norvasc
nifedipine|calcium channel blockers|high blood pressure, early labour|tablet 10 mg,20 mg,30 mg|Adalat
verapamil|calcium channel blockers|fast heartbeat|tablet 40 mg,80 mg;injection 2.5 mg/mL|Isoptin
enalapril|ACE inhibitors|high blood pressure, heart failure|tablet 5 mg,10 mg,20 mg|Renitec
lisinopril|ACE inhibitors|high blood pressure, heart failure|tablet 5 mg,10 mg,20 mg|Zestril
ramipril|ACE inhibitors|high blood pressure, heart failure|capsule 2.5 mg,5 mg,10 mg|Tritace
losartan|angiotensin blockers|high blood pressure|tablet 25 mg,50 mg,100 mg|Cozaar
atenolol|beta blockers|high blood pressure|tablet 25 mg,50 mg|Tenormin
bisoprolol|beta blockers|heart failure|tablet 2.5 mg,5 mg,10 mg|Concor
carvedilol|beta blockers|heart failure|tablet 6.25 mg,12.5 mg,25 mg|Dilatrend
metoprolol|beta blockers|high blood pressure, fast heartbeat|tablet 50 mg,100 mg;injection 1 mg/mL|Betaloc
propranolol|beta blockers|overactive thyroid, tremor|tablet 10 mg,40 mg|Inderal
labetalol|beta blockers|high blood pressure in pregnancy|tablet 100 mg,200 mg;injection 5 mg/mL|Trandate
hydralazine|vasodilators|high blood pressure|tablet 25 mg,50 mg;injection 20 mg|Apresoline
methyldopa|antihypertensives|high blood pressure in pregnancy|tablet 250 mg,500 mg|Aldomet
furosemide|diuretics|heart failure|tablet 20 mg,40 mg;injection 10 mg/mL|Lasix
hydrochlorothiazide|diuretics|high blood pressure|tablet 12.5 mg,25 mg|
spironolactone|diuretics|heart failure, liver disease|tablet 25 mg,100 mg|Aldactone
mannitol|diuretics|swelling of the brain|infusion 10%,20%|
amiodarone|antiarrhythmics|irregular heartbeat|tablet 100 mg,200 mg;injection 50 mg/mL|Cordarone|R Cardiology
digoxin|heart glycosides|irregular heartbeat, heart failure|tablet 62.5 mcg,250 mcg;injection 250 mcg/mL|Lanoxin
adenosine|antiarrhythmics|fast heartbeat|injection 3 mg/mL||
glyceryl trinitrate|nitrates|chest pain of the heart|sublingual tablet 500 mcg;injection 5 mg/mL|Anginine
isosorbide dinitrate|nitrates|chest pain of the heart|tablet 5 mg,10 mg,20 mg|Isordil
atorvastatin|statins|high cholesterol|tablet 10 mg,20 mg,40 mg|Lipitor
simvastatin|statins|high cholesterol|tablet 10 mg,20 mg,40 mg|Zocor
rosuvastatin|statins|high cholesterol|tablet 5 mg,10 mg,20 mg|Crestor|N
warfarin|anticoagulants|clots|tablet 1 mg,3 mg,5 mg|Coumadin
heparin|anticoagulants|clots|injection 5000 units/mL,25000 units/5 mL|
enoxaparin|anticoagulants|clots|injection 40 mg,60 mg,80 mg|Clexane|W
rivaroxaban|anticoagulants|clots|tablet 10 mg,15 mg,20 mg|Xarelto|N
clopidogrel|platelet inhibitors|heart attack, stroke|tablet 75 mg|Plavix|R Cardiology
streptokinase|clot dissolvers|heart attack|injection 1500000 units||R Cardiology
tranexamic acid|bleeding medicines|bleeding|tablet 500 mg;injection 100 mg/mL|Cyklokapron
phytomenadione|vitamins|bleeding, newborns|tablet 10 mg;injection 1 mg/0.5 mL,10 mg/mL|Konakion
salbutamol|bronchodilators|asthma|inhaler 100 mcg;nebuliser solution 2.5 mg,5 mg;syrup 2 mg/5 mL|Ventolin
ipratropium|bronchodilators|asthma, lung disease|inhaler 20 mcg;nebuliser solution 250 mcg|Atrovent
aminophylline|xanthines|asthma|tablet 100 mg,225 mg;injection 25 mg/mL|
beclometasone|inhaled steroids|asthma|inhaler 50 mcg,100 mcg,250 mcg|Qvar
budesonide|inhaled steroids|asthma, croup|inhaler 200 mcg;nebuliser solution 500 mcg|Pulmicort
fluticasone-salmeterol|inhaled steroids|asthma|inhaler 125/25 mcg,250/25 mcg|Seretide|N
montelukast|leukotriene blockers|asthma|tablet 4 mg,5 mg,10 mg|Singulair|N
prednisolone|steroids|inflammation, asthma|tablet 1 mg,5 mg,25 mg;oral solution 5 mg/mL|
hydrocortisone|steroids|severe allergy, asthma|injection 100 mg;cream 1%;tablet 10 mg|Solu-Cortef
dexamethasone|steroids|swelling, unborn lungs|tablet 500 mcg,4 mg;injection 4 mg/mL|
adrenaline|emergency medicines|severe allergy, heart arrest|injection 1 mg/mL,1 mg/10 mL|EpiPen
atropine|emergency medicines|slow heartbeat, poisoning|injection 600 mcg/mL,1 mg/mL;eye drops 1%|
noradrenaline|emergency medicines|shock|injection 1 mg/mL||R Intensive Care
dopamine|emergency medicines|shock|injection 40 mg/mL||R Intensive Care
dobutamine|emergency medicines|heart failure|injection 12.5 mg/mL||R Intensive Care
loratadine|antihistamines|allergy|tablet 10 mg;syrup 5 mg/5 mL|Claratyne
chlorphenamine|antihistamines|allergy|tablet 4 mg;syrup 2 mg/5 mL;injection 10 mg/mL|Piriton
promethazine|antihistamines|allergy, sickness|tablet 10 mg,25 mg;syrup 5 mg/5 mL;injection 25 mg/mL|Phenergan
cetirizine|antihistamines|allergy|tablet 10 mg;syrup 5 mg/5 mL|Zyrtec
hydroxyzine|antihistamines|itching, anxiety|tablet 10 mg,25 mg|Atarax
metformin|diabetes medicines|diabetes|tablet 500 mg,850 mg,1 g|Glucophage
gliclazide|diabetes medicines|diabetes|tablet 30 mg,80 mg|Diamicron
glibenclamide|diabetes medicines|diabetes|tablet 2.5 mg,5 mg|Daonil
insulin soluble|insulins|diabetes|injection 100 units/mL|Actrapid
insulin isophane|insulins|diabetes|injection 100 units/mL|Protaphane
insulin biphasic|insulins|diabetes|injection 100 units/mL|Mixtard
insulin glargine|insulins|diabetes|injection 100 units/mL|Lantus|N
glucose|emergency medicines|low blood sugar|injection 50%;infusion 5%,10%|
glucagon|emergency medicines|low blood sugar|injection 1 mg|GlucaGen|W
levothyroxine|thyroid medicines|underactive thyroid|tablet 25 mcg,50 mcg,100 mcg|Eltroxin
carbimazole|thyroid medicines|overactive thyroid|tablet 5 mg,20 mg|Neo-Mercazole
omeprazole|acid reducers|ulcer, reflux|capsule 10 mg,20 mg,40 mg;injection 40 mg|Losec
ranitidine|acid reducers|ulcer, reflux|tablet 150 mg,300 mg;injection 25 mg/mL|Zantac
pantoprazole|acid reducers|ulcer, reflux|tablet 20 mg,40 mg|Somac|N
aluminium-magnesium hydroxide|antacids|heartburn|tablet 400/400 mg;suspension 200/200 mg/5 mL|Mylanta
metoclopramide|sickness medicines|sickness|tablet 10 mg;injection 5 mg/mL|Maxolon
ondansetron|sickness medicines|sickness after operations|tablet 4 mg,8 mg;injection 2 mg/mL|Zofran
prochlorperazine|sickness medicines|sickness, dizziness|tablet 5 mg;injection 12.5 mg/mL|Stemetil
hyoscine butylbromide|antispasmodics|cramps|tablet 10 mg;injection 20 mg/mL|Buscopan
loperamide|antidiarrhoeals|diarrhoea|capsule 2 mg|Imodium
oral rehydration salts|fluids|diarrhoea|powder 20.5 g|
zinc sulfate|minerals|diarrhoea of children|tablet 20 mg;syrup 10 mg/5 mL|
lactulose|laxatives|constipation|syrup 3.35 g/5 mL|Duphalac
bisacodyl|laxatives|constipation|tablet 5 mg;suppository 10 mg|Dulcolax
senna|laxatives|constipation|tablet 7.5 mg|Senokot
ferrous sulfate|minerals|anaemia|tablet 200 mg;syrup 60 mg/5 mL|
folic acid|vitamins|anaemia, pregnancy|tablet 500 mcg,5 mg|
ferrous sulfate-folic acid|minerals|anaemia in pregnancy|tablet 200/0.4 mg|Fefol
vitamin A|vitamins|malnutrition, measles|capsule 100000 units,200000 units|
thiamine|vitamins|alcohol dependence|tablet 50 mg,100 mg;injection 100 mg/mL|
pyridoxine|vitamins|beside isoniazid|tablet 10 mg,25 mg,50 mg|
hydroxocobalamin|vitamins|anaemia|injection 1 mg/mL|
calcium carbonate|minerals|brittle bones|tablet 500 mg,1.25 g|Caltrate
calcium gluconate|minerals|low calcium|injection 100 mg/mL|
potassium chloride|minerals|low potassium|tablet 600 mg;injection 1.5 g/10 mL|Slow-K
magnesium sulfate|minerals|fits in pregnancy|injection 500 mg/mL|
sodium bicarbonate|minerals|acid blood|injection 8.4%;tablet 500 mg|
sodium chloride|fluids|fluid loss|infusion 0.9%,0.45%;nasal drops 0.9%|
compound sodium lactate|fluids|fluid loss|infusion 500 mL,1 L|Hartmann's
diazepam|benzodiazepines|fits, anxiety|tablet 2 mg,5 mg;injection 5 mg/mL;rectal solution 5 mg|Valium
lorazepam|benzodiazepines|fits|tablet 1 mg;injection 4 mg/mL|Ativan
midazolam|benzodiazepines|sedation|injection 1 mg/mL,5 mg/mL|Hypnovel|R Anaesthesia
phenobarbital|antiepileptics|epilepsy|tablet 30 mg,60 mg;injection 200 mg/mL|
phenytoin|antiepileptics|epilepsy|capsule 30 mg,100 mg;injection 50 mg/mL|Dilantin
carbamazepine|antiepileptics|epilepsy, nerve pain|tablet 100 mg,200 mg;suspension 100 mg/5 mL|Tegretol
sodium valproate|antiepileptics|epilepsy|tablet 200 mg,500 mg;syrup 200 mg/5 mL|Epilim
levetiracetam|antiepileptics|epilepsy|tablet 250 mg,500 mg|Keppra|N
amitriptyline|antidepressants|depression, nerve pain|tablet 10 mg,25 mg,50 mg|Endep
fluoxetine|antidepressants|depression|capsule 20 mg|Prozac
sertraline|antidepressants|depression|tablet 50 mg,100 mg|Zoloft|N
haloperidol|antipsychotics|psychosis|tablet 500 mcg,5 mg;injection 5 mg/mL|Serenace
chlorpromazine|antipsychotics|psychosis|tablet 25 mg,100 mg;injection 25 mg/mL|Largactil
olanzapine|antipsychotics|psychosis|tablet 5 mg,10 mg|Zyprexa|R Psychiatry
risperidone|antipsychotics|psychosis|tablet 1 mg,2 mg|Risperdal|R Psychiatry
lithium carbonate|mood stabilisers|bipolar illness|tablet 250 mg|Lithicarb|R Psychiatry
benzatropine|antiparkinson medicines|side effects of antipsychotics|tablet 2 mg;injection 1 mg/mL|Cogentin
levodopa-carbidopa|antiparkinson medicines|Parkinson's disease|tablet 100/25 mg,250/25 mg|Sinemet
oxytocin|uterotonics|birth, bleeding after birth|injection 5 units/mL,10 units/mL|Syntocinon
ergometrine|uterotonics|bleeding after birth|injection 500 mcg/mL;tablet 500 mcg|
misoprostol|uterotonics|bleeding after birth|tablet 25 mcg,200 mcg|Cytotec|R Obstetrics
medroxyprogesterone|contraceptives|contraception|injection 150 mg/mL;tablet 5 mg,10 mg|Depo-Provera
levonorgestrel-ethinylestradiol|contraceptives|contraception|tablet 150/30 mcg|Microgynon
levonorgestrel|contraceptives|emergency contraception|tablet 30 mcg,1.5 mg;implant 75 mg|Jadelle
ketamine|anaesthetics|anaesthesia|injection 50 mg/mL,100 mg/mL|Ketalar|R Anaesthesia
propofol|anaesthetics|anaesthesia|injection 10 mg/mL|Diprivan|R Anaesthesia
lidocaine|local anaesthetics|numbing|injection 1%,2%;gel 2%|Xylocaine
bupivacaine|local anaesthetics|spinal anaesthesia|injection 0.25%,0.5%|Marcain|R Anaesthesia
suxamethonium|muscle relaxants|anaesthesia|injection 50 mg/mL||R Anaesthesia
neostigmine|anticholinesterases|after anaesthesia|injection 2.5 mg/mL||
allopurinol|gout medicines|gout|tablet 100 mg,300 mg|Zyloprim
colchicine|gout medicines|gout|tablet 500 mcg|Colgout
methotrexate|immunosuppressants|joint inflammation, cancer|tablet 2.5 mg,10 mg;injection 25 mg/mL||R Oncology
azathioprine|immunosuppressants|inflammation, transplants|tablet 25 mg,50 mg|Imuran|R Renal Medicine
cyclophosphamide|cancer medicines|cancer|tablet 50 mg;injection 500 mg,1 g||R Oncology
vincristine|cancer medicines|cancer|injection 1 mg/mL||R Oncology
doxorubicin|cancer medicines|cancer|injection 2 mg/mL||R Oncology
cisplatin|cancer medicines|cancer|injection 1 mg/mL||R Oncology
tamoxifen|cancer medicines|breast cancer|tablet 10 mg,20 mg|Nolvadex|R Oncology
timolol|eye medicines|glaucoma|eye drops 0.25%,0.5%|Timoptol
tetracaine|eye medicines|numbing the eye|eye drops 0.5%,1%|
tetracycline|eye medicines|eye infection|eye ointment 1%|
pilocarpine|eye medicines|glaucoma|eye drops 2%,4%|
permethrin|skin medicines|scabies|cream 5%;lotion 1%|Lyclear
betamethasone|skin medicines|eczema|cream 0.05%,0.1%;ointment 0.1%|Betnovate
silver sulfadiazine|skin medicines|burns|cream 1%|Flamazine
calamine|skin medicines|itching|lotion 15%|
benzyl benzoate|skin medicines|scabies|lotion 25%|Ascabiol
povidone-iodine|antiseptics|wounds|solution 10%;ointment 10%|Betadine
chlorhexidine|antiseptics|wounds, cord of newborns|solution 5%;gel 7.1%;mouthwash 0.2%|Hibitane
activated charcoal|antidotes|poisoning|powder 50 g|
acetylcysteine|antidotes|paracetamol poisoning|injection 200 mg/mL|Parvolex
antivenom taipan|antivenoms|snake bite|injection 12000 units||R Emergency
antivenom polyvalent|antivenoms|snake bite|injection 40000 units||R Emergency
tetanus immunoglobulin|immunoglobulins|tetanus|injection 250 units|
sildenafil|vasodilators|pressure in the lungs|tablet 20 mg,50 mg|Revatio|R Cardiology
tamsulosin|prostate medicines|enlarged prostate|capsule 400 mcg|Flomax
oxybutynin|bladder medicines|weak bladder|tablet 5 mg|Ditropan|N
erythropoietin|blood medicines|anaemia of the kidneys|injection 2000 units,4000 units|Eprex|R Renal Medicine
filgrastim|blood medicines|low white cells|injection 300 mcg|Neupogen|R Oncology
hydroxycarbamide|blood medicines|sickle cells|capsule 500 mg||R Oncology
dolutegravir|antiretrovirals|HIV of children|tablet 10 mg,50 mg||R HIV Clinic
zidovudine-lamivudine|antiretrovirals|HIV, second line|tablet 60/30 mg,300/150 mg||R HIV Clinic
lopinavir-ritonavir|antiretrovirals|HIV, second line|tablet 100/25 mg,200/50 mg||R HIV Clinic`;

/**
 * One record is one strength of one form from one maker, not one medicine. The aspirin line, with
 * tablets of 75, 100 and 300 mg, gives three records before any second maker is added.
 */
export interface SampleDrug {
  /**
   * Made from name, form and strength, or for a second maker from the identifier of the first
   * record. Changing the spelling of any of these in the table gives the drug a new identity, and
   * with it another price and stock.
   */
  _id: string;
  /**
   * The same value as _id; whoever changes one has to change the other, as the copies for the
   * second maker do.
   */
  id: string;
  /**
   * The name from the table passed through capital, while identifiers are made from the name as it
   * is written there.
   */
  genericName: string;
  /**
   * Left out altogether, not set to an empty text, when the table has no brand.
   */
  brandName?: string;
  drugClass: string;
  /**
   * May hold several uses with commas between them. It is kept as one text, since commas divide
   * nothing but strengths.
   */
  indication: string;
  /**
   * Text with its unit, such as "120 mg/5 mL" or "75/50 mg". A combination has more than one
   * number in it, so it cannot be read as a single amount.
   */
  strength: string;
  /**
   * The words before the first digit of a product, so it may be more than one word, as in
   * "extended-release tablet".
   */
  dosageForm: string;
  /**
   * Comes from the last column through standingOf. The second maker's copies are taken from
   * "formulary" drugs alone.
   */
  formularyStatus: 'formulary' | 'restricted' | 'non_formulary';
  /**
   * Set for both kinds of restricted drug and missing for the other two standings.
   */
  restrictionRule?: string;
  /**
   * Set for "R" alone. A restricted drug without it carries a rule as a warning but names nobody
   * who has to approve.
   */
  requiresApprovalFrom?: string;
  /**
   * Made from the same key as _id but under another kind, so the link to the pharmacy can be
   * worked out again from the table.
   */
  pharmacyMedicineId: string;
  /** What the linked pharmacy takes for one unit, and how many it has. */
  unitPrice?: number;
  /**
   * A whole number, and 0 when there is none left. Unlike the price it is present on every record.
   */
  quantityOnHand: number;
  /**
   * The harbour facility for every record, vaccines and second makers included.
   */
  facilityId: string;
}

/**
 * Reads the last column of a line. An empty column and one that is missing come out alike, as an
 * ordinary formulary drug. The result is spread into the record, so fields that do not apply are
 * absent and not undefined.
 */
function standingOf(word: string | undefined) {
  // The first word is the letter and the rest is the approver, which may have several words: "R
  // Infectious Diseases" gives "R" and the two words after it. Without a word, splitting the empty
  // text gives one empty string, which matches none of the letters.
  const [kind, ...approver] = (word ?? '').split(' ');
  // Returned without a rule or an approver; anything written after the letter is ignored.
  if (kind === 'N') return { formularyStatus: 'non_formulary' as const };
  // Restricted, but with a rule alone: requiresApprovalFrom stays out, and that is what tells this
  // kind from "R".
  if (kind === 'W')
    return {
      formularyStatus: 'restricted' as const,
      restrictionRule: 'Only after a first choice has failed.',
    };
  // Takes in the empty column and also any letter that is not known. A mistyped standing therefore
  // makes the drug unrestricted and raises no error.
  if (kind !== 'R') return { formularyStatus: 'formulary' as const };
  // Puts the name together again, "Infectious" and "Diseases" to "Infectious Diseases". An "R"
  // needs a name after it, or the approver is empty and the rule ends in nothing.
  const requiresApprovalFrom = approver.join(' ');
  // The rule is built from the same name as the approver, so the two cannot differ.
  return {
    formularyStatus: 'restricted' as const,
    requiresApprovalFrom,
    restrictionRule: `Only on the advice of ${requiresApprovalFrom}.`,
  };
}

/**
 * Makes the records of one line. Semicolons divide the forms and commas the strengths within a
 * form: "suspension 120 mg/5 mL,250 mg/5 mL;injection 10 mg/mL" gives two suspensions and one
 * injection. A strength must therefore be written without a comma in its number, as in "100000
 * units". Standing, brand, class and use are shared by all records of the line; a medicine whose
 * brand belongs to one form alone needs a second line, as morphine has.
 */
function productsOf(line: string): SampleDrug[] {
  // The first four columns fall back to empty texts, the last two stay undefined when missing.
  // Lines of vaccines stop after the fourth column, so they get no brand and count as formulary.
  const [name = '', drugClass = '', indication = '', products = '', brand, standing] = line.split('|');
  // Even an empty column of products gives one piece here, and so one record with no form or
  // strength. A line has to name at least one product.
  return products.split(';').flatMap(product => {
    // The first digit marks where the form ends and the strengths begin, so the name of a form
    // cannot contain a digit and each product needs one. Without a digit this is -1, and the two
    // slices would cut off the last character of the text and take it for the strength.
    const at = product.search(/\d/);
    // For "eye drops 0.3%" the digit is at 10, so this takes "eye drops " and trims the space at
    // its end.
    const dosageForm = product.slice(0, at).trim();
    return product
      .slice(at)
      .split(',')
      .map((strength): SampleDrug => {
        // Has to be different for every record. The brand is no part of it: two lines with the
        // same name, form and strength would get the same identifiers, even if their brands
        // differ. The strength goes in before it is trimmed, so a space typed after a comma would
        // change the identity without any visible difference.
        const key = `${name} ${dosageForm} ${strength}`;
        // The price and the stock are drawn from the first six characters of this, which must be
        // hexadecimal digits. With other characters in front the number could not be read, and the
        // price would become NaN.
        const _id = sampleId('facility drug', key);
        // The same each time, without a pattern that anybody would see.
        const chance = Number.parseInt(_id.slice(0, 6), 16);
        // A number divisible by 9 leaves the price out; otherwise it runs from 0.25 to 24.20 in
        // steps of 0.05. For stock, 11 is tested first and gives none, then 7 gives a low count
        // from 0 to 11, and the rest have 40 to 639. With 1000 the price is (5 + 40) / 20 = 2.25
        // and the stock 40 + 400 = 440. With 63 there is no price and the stock is 63 % 12 = 3.
        return {
          _id,
          id: _id,
          genericName: capital(name),
          ...(brand && { brandName: brand }),
          drugClass,
          indication,
          strength: strength.trim(),
          dosageForm,
          ...standingOf(standing),
          pharmacyMedicineId: sampleId('pharmacy medicine', key),
          ...(chance % 9 !== 0 && { unitPrice: (5 + (chance % 480)) / 20 }),
          quantityOnHand: chance % 11 === 0 ? 0 : chance % 7 === 0 ? chance % 12 : 40 + (chance % 600),
          facilityId: harbour._id,
        };
      });
  });
}

/**
 * The trim removes the line break after the opening quote, which would otherwise be read as a
 * medicine without a name; a blank line inside the table would be read so too. flatMap also hands
 * over an index, which productsOf ignores. A second parameter added there would receive it.
 */
const products = MEDICINES.trim().split('\n').flatMap(productsOf);

/** Common tablets also come from a second maker: the same medicine twice, told apart by the brand alone. */
const fromAnotherMaker = products
  .filter(drug => /tablet|capsule/.test(drug.dosageForm) && drug.formularyStatus === 'formulary')
  .slice(0, 110)
  .map((drug): SampleDrug => {
    // Built on the first record's identifier, so it is as distinct as that one and cannot be the
    // same as a key made from name, form and strength.
    const key = `${drug._id} second`;
    // Both identifiers are new, so the copy is a drug of its own with its own link to the
    // pharmacy, and the two can stand in one list.
    const [_id, pharmacyMedicineId] = [sampleId('facility drug', key), sampleId('pharmacy medicine', key)];
    // Everything that is not named after the spread stays as it was: strength, form, price and
    // stock are those of the first maker, and a missing price is missing here too. The new brand
    // replaces the old one or fills its place. The drugs are the first 110 that fit in table
    // order, so a tablet inserted near the top can push another out of this group.
    return { ...drug, _id, id: _id, pharmacyMedicineId, brandName: `Pacific ${drug.genericName}` };
  });

/**
 * First the drugs of the table in their order, then the second makers as a block, so the two
 * records of one medicine do not stand side by side. The vaccines below are not part of it. Their
 * stock is replaced by 24 for the first and 7 more for each that follows, 24, 31, 38 and so on, so
 * none of them is out of stock; their prices still come from productsOf.
 */
export const sampleDrugs: readonly SampleDrug[] = [...products, ...fromAnotherMaker];

/** Vaccines and what goes with them; doctors order none of them, so that they stand in no list of theirs. */
export const sampleVaccines: readonly SampleDrug[] = `
BCG vaccine|vaccines|tuberculosis|injection 20 doses
hepatitis B vaccine|vaccines|hepatitis B|injection 0.5 mL
oral polio vaccine|vaccines|polio|oral drops 20 doses
pentavalent vaccine|vaccines|diphtheria, tetanus, pertussis, hepatitis B, Hib|injection 10 doses
pneumococcal vaccine|vaccines|pneumonia, meningitis|injection 0.5 mL
rotavirus vaccine|vaccines|diarrhoea|oral solution 1.5 mL
inactivated polio vaccine|vaccines|polio|injection 10 doses
measles-rubella vaccine|vaccines|measles, rubella|injection 10 doses
typhoid conjugate vaccine|vaccines|typhoid|injection 5 doses
DTP vaccine|vaccines|diphtheria, tetanus, pertussis|injection 10 doses
hepatitis B immunoglobulin|immunoglobulins|newborns of mothers with hepatitis B|injection 100 units`
  .trim()
  .split('\n')
  .flatMap(productsOf)
  .map((vaccine, at) => ({ ...vaccine, quantityOnHand: 24 + at * 7 }));
