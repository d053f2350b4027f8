/**
 * What an allergy speaks against, one family a line: id | name | whether others of it stop or only ask | medicines |
 * products and other names: what they hold | how the family is written as well | related ones | what to know.
 * Sources: drug allergy practice parameter (AAAAI 2022), else chemical classes (WHO ATC). A hospital's pharmacist has
 * to confirm it before use.
 */
export const ALLERGY_FAMILIES = `
penicillins|Penicillins|stop|amoxicillin,amoxicillin-clavulanate,ampicillin,benzylpenicillin,benzathine benzylpenicillin,phenoxymethylpenicillin,flucloxacillin,piperacillin-tazobactam,cloxacillin,dicloxacillin,oxacillin,nafcillin,procaine benzylpenicillin,pivmecillinam,temocillin,ticarcillin|co-amoxiclav: amoxicillin + clavulanic acid; Augmentin: amoxicillin + clavulanic acid; Tazocin: piperacillin + tazobactam; Unasyn: ampicillin + sulbactam; Ampiclox: ampicillin + cloxacillin; co-fluampicil: flucloxacillin + ampicillin; Amoxil: amoxicillin; Crystapen: benzylpenicillin; Bicillin: benzathine benzylpenicillin; Extencilline: benzylpenicillin + benzathine; Triplopen: benzylpenicillin + benzathine; Flopen: flucloxacillin|benzathine,beta-lactams,betalactams,penicilin,pencillin,penicillen,PCN,Pen G,Pen V,PenG,PenV,amoxycillin,penicillin,peniciline|cefalexin, cephalosporins if severe, carbapenems if severe|cefalexin is built like ampicillin and amoxicillin
cephalosporins|Cephalosporins|stop|cefalexin,cefazolin,ceftriaxone,cefotaxime,ceftazidime,cefepime,cefaclor,cefadroxil,cefixime,cefuroxime,cefoxitin,cefpodoxime,cefoperazone|Keflex: cefalexin; Rocephin: ceftriaxone; Fortum: ceftazidime|beta-lactams,betalactams,cephalexin,cephazolin,cefalosporin,ceph,cef|penicillins, carbapenems if severe|cefalexin, cefaclor and cefadroxil are built like ampicillin and amoxicillin; ceftazidime like aztreonam; cefazolin like no other
carbapenems|Carbapenems|stop|meropenem,imipenem,ertapenem,doripenem|Merrem: meropenem|beta-lactams,betalactams|penicillins if severe, cephalosporins if severe|
sulfonamides|Sulfonamide antibiotics|stop|co-trimoxazole,sulfadoxine-pyrimethamine,silver sulfadiazine,sulfamethoxazole,sulfadiazine,sulfadoxine,sulfacetamide,sulfasalazine|Bactrim: sulfamethoxazole + trimethoprim; Septrin: sulfamethoxazole + trimethoprim; Fansidar: sulfadoxine + pyrimethamine; Flamazine: sulfadiazine|sulfa,sulfa drugs,sulpha,sulphur,sulphur drugs,sulfur,sulfur drugs,sulphonamides,sulfas,SMX,TMP-SMX,sulfonamide,sulfa antibiotics,cotrimoxazole,cotrim|dapsone|
trimethoprim|Trimethoprim|stop|co-trimoxazole,trimethoprim|Bactrim: sulfamethoxazole + trimethoprim; Septrin: sulfamethoxazole + trimethoprim|TMP,TMP-SMX,cotrimoxazole,cotrim|sulfadoxine-pyrimethamine|
nsaids|Anti-inflammatories with aspirin|stop|aspirin,ibuprofen,diclofenac,naproxen,indometacin,ketoprofen,ketorolac,mefenamic acid,meloxicam,piroxicam|Disprin: aspirin; Brufen: ibuprofen; Nurofen: ibuprofen; Voltaren: diclofenac; Naprosyn: naproxen; Arthrotec: diclofenac + misoprostol; ASA: aspirin; acetylsalicylic acid: aspirin; indomethacin: indometacin; Indocid: indometacin; Diclo: diclofenac|NSAID,NSAIDS,anti-inflammatories,salicylates|celecoxib, etoricoxib, sulfasalazine, mesalazine|
opioids-morphine|Opioids like morphine|stop|morphine,codeine,dihydrocodeine,oxycodone,hydromorphone,buprenorphine,methadone|co-codamol: paracetamol + codeine; Panadeine: paracetamol + codeine; MS Contin: morphine|opioids,opiates,narcotics|opioids-fentanyl, tramadol|nausea, itch and constipation are intolerance
opioids-fentanyl|Opioids like fentanyl|stop|pethidine,fentanyl,alfentanil,remifentanil,sufentanil|Durogesic: fentanyl; meperidine: pethidine|opioids,opiates,narcotics|opioids-morphine, tramadol|
tramadol|Tramadol|stop|tramadol,tapentadol|Tramal: tramadol|opioids,opiates,narcotics|opioids-morphine, opioids-fentanyl|
macrolides|Macrolides|stop|azithromycin,erythromycin,clarithromycin,roxithromycin,spiramycin|Zithromax: azithromycin; Klacid: clarithromycin; erythro: erythromycin|||
quinolones|Quinolones|stop|ciprofloxacin,levofloxacin,moxifloxacin,ofloxacin,norfloxacin,nalidixic acid|Ciproxin: ciprofloxacin; Tavanic: levofloxacin; Avelox: moxifloxacin; cipro: ciprofloxacin|fluoroquinolones||
tetracyclines|Tetracyclines|stop|doxycycline,tetracycline,minocycline,tigecycline|Vibramycin: doxycycline; doxy: doxycycline|||
aminoglycosides|Aminoglycosides|stop|gentamicin,amikacin,streptomycin,tobramycin,neomycin,kanamycin|Amikin: amikacin|gentamycin||neomycin is in many creams, ear drops and some vaccines
nitroimidazoles|Nitroimidazoles|stop|metronidazole,tinidazole,secnidazole,ornidazole,benznidazole|Flagyl: metronidazole|||
azoles|Azole antifungals|stop|fluconazole,clotrimazole,itraconazole,ketoconazole,miconazole,voriconazole|Diflucan: fluconazole; Canesten: clotrimazole|||
glycopeptides|Glycopeptides|stop|vancomycin,teicoplanin|Vancocin: vancomycin|||flushing while it ran too fast is no allergy
local-amides|Local anaesthetics, amides|stop|lidocaine,bupivacaine,prilocaine,ropivacaine,mepivacaine,articaine,levobupivacaine|Xylocaine: lidocaine; Marcain: bupivacaine; EMLA: lidocaine + prilocaine; lignocaine: lidocaine|local anaesthetic,local anesthetic,dental injection|ceftriaxone into a muscle|ceftriaxone into the muscle is often dissolved in lidocaine: use water
local-esters|Local anaesthetics, esters|stop|tetracaine,procaine,benzocaine,chloroprocaine,oxybuprocaine|Novocain: procaine; amethocaine: tetracaine|novocaine,local anaesthetic,local anesthetic|procaine benzylpenicillin|
ace|ACE inhibitors|stop|enalapril,lisinopril,ramipril,captopril,perindopril|Renitec: enalapril; Zestril: lisinopril; Tritace: ramipril|ACEI,prils|losartan if severe|after swelling of face or tongue never another one; cough is intolerance, and losartan the right exchange
heparins|Heparins|stop|heparin,enoxaparin,dalteparin,tinzaparin,nadroparin|Clexane: enoxaparin|LMWH,HIT||after "HIT" never any, also no flushes
antiepileptics|Aromatic antiepileptics|stop|phenytoin,carbamazepine,phenobarbital,oxcarbazepine,lamotrigine,primidone,fosphenytoin|Dilantin: phenytoin; Tegretol: carbamazepine; phenobarbitone: phenobarbital|anticonvulsants||after a severe skin reaction or DRESS never another one
phenothiazines|Phenothiazines|stop|promethazine,chlorpromazine,prochlorperazine,perphenazine,fluphenazine|Phenergan: promethazine; Largactil: chlorpromazine; Stemetil: prochlorperazine|||
piperazines|Cetirizine and hydroxyzine|stop|cetirizine,hydroxyzine,levocetirizine|Zyrtec: cetirizine; Atarax: hydroxyzine|||
rifamycins|Rifamycins|stop|rifampicin,rifampicin-isoniazid,rifabutin,rifapentine|Rifadin: rifampicin; rifampin: rifampicin|TB tablets,TB drugs||
isoniazid|Isoniazid|stop|isoniazid,rifampicin-isoniazid,four-in-one tuberculosis tablets|INH: isoniazid|TB tablets,TB drugs||
abacavir|Abacavir|stop|abacavir-lamivudine,abacavir|Ziagen: abacavir; Triumeq: abacavir + lamivudine + dolutegravir; Kivexa: abacavir + lamivudine; Trizivir: abacavir + lamivudine + zidovudine; ABC: abacavir|||never again after a reaction: the next dose can kill
lamivudine|Lamivudine|stop|abacavir-lamivudine,tenofovir-lamivudine-dolutegravir,lamivudine|TLD: tenofovir + lamivudine + dolutegravir; Kivexa: abacavir + lamivudine; Trizivir: abacavir + lamivudine + zidovudine; Triumeq: abacavir + lamivudine + dolutegravir; Combivir: zidovudine + lamivudine; 3TC: lamivudine||emtricitabine|
artemisinins|Artemisinins|stop|artemether-lumefantrine,artesunate,dihydroartemisinin|Coartem: artemether + lumefantrine|artemether,ACT||
quinolines|Malaria medicines like quinine|ask|quinine,chloroquine,primaquine,hydroxychloroquine,quinidine,mefloquine,amodiaquine,tafenoquine|Plaquenil: hydroxychloroquine|chloroquin||quinine and quinidine are the same, so are chloroquine and hydroxychloroquine
steroids|Corticosteroids|ask|prednisolone,hydrocortisone,dexamethasone,betamethasone,beclometasone,budesonide,fluticasone-salmeterol,prednisone,methylprednisolone,triamcinolone|Solu-Cortef: hydrocortisone; Betnovate: betamethasone; Qvar: beclometasone; Pulmicort: budesonide; Seretide: fluticasone + salmeterol|cortisone,steroids||rare: ask which one; never delays emergency care
relaxants|Muscle relaxants|ask|suxamethonium,rocuronium,vecuronium,atracurium,cisatracurium,mivacurium,pancuronium|succinylcholine: suxamethonium|||ask the anaesthetist
benzodiazepines|Benzodiazepines|stop|diazepam,lorazepam,midazolam,clonazepam|Valium: diazepam; Ativan: lorazepam; Hypnovel: midazolam|||
insulins|Insulins|ask|insulin soluble,insulin isophane,insulin biphasic,insulin glargine,insulin aspart,insulin lispro,insulin glulisine,insulin detemir,insulin degludec|Actrapid: insulin soluble; Protaphane: insulin isophane; Mixtard: insulin biphasic; Lantus: insulin glargine|||never stopped without a replacement
horse-serum|Horse serum|ask|antivenom taipan,antivenom polyvalent,diphtheria antitoxin,equine rabies immunoglobulin||antivenene||given all the same when life is in danger, with adrenaline at hand
iodine-skin|Povidone-iodine|stop|povidone-iodine,iodine tincture|Betadine: povidone-iodine|iodine||"iodine" can mean this or contrast media: ask which
chlorhexidine|Chlorhexidine|stop|chlorhexidine,chlorhexidine-cetrimide|Hibitane: chlorhexidine; Savlon: chlorhexidine + cetrimide|||also in catheter gels, coated lines, mouthwash: can be anaphylaxis
contrast|Iodinated contrast media|ask|iohexol,iopamidol,iodixanol,iopromide,diatrizoate||contrast medium,contrast media,contrast,X-ray dye,CT dye,iodine||ask before every CT with contrast; "iodine" can mean this or povidone-iodine: ask which
latex|Latex|stop|gloves,catheters,tourniquets,stoppers||rubber||also banana, avocado, kiwi, chestnut
egg|Egg|ask|yellow fever vaccine,influenza vaccine||eggs||yellow fever vaccine: specialist first; influenza vaccine: usually allowed
soya-peanut|Soya and peanut|ask|propofol|Diprivan: propofol|soy,soya,peanut,peanuts||some makers forbid it: ask the anaesthetist; capsules of vitamin A may hold the oil: read the label
beta-blockers|Beta blockers|ask|atenolol,bisoprolol,carvedilol,metoprolol,propranolol,labetalol,timolol,esmolol|Tenormin: atenolol; Concor: bisoprolol; Dilatrend: carvedilol; Betaloc: metoprolol; Inderal: propranolol; Trandate: labetalol; Timoptol: timolol|||
statins|Statins|ask|atorvastatin,simvastatin,rosuvastatin,pravastatin|Lipitor: atorvastatin; Zocor: simvastatin; Crestor: rosuvastatin|||
proton-pump|Proton pump blockers|ask|omeprazole,pantoprazole|Losec: omeprazole; Somac: pantoprazole|||
sulfonylureas|Sulfonylureas|ask|gliclazide,glibenclamide,glipizide,glimepiride,tolbutamide|Diamicron: gliclazide; Daonil: glibenclamide|||
dihydropyridines|Dihydropyridines|ask|amlodipine,nifedipine|Norvasc: amlodipine; Adalat: nifedipine|||
nitrates|Nitrates|ask|glyceryl trinitrate,isosorbide dinitrate,isosorbide mononitrate|Anginine: glyceryl trinitrate; Isordil: isosorbide dinitrate|||
ssri|Antidepressants|ask|fluoxetine,sertraline|Prozac: fluoxetine; Zoloft: sertraline|||
`;

/** "enalapril, lisinopril, …": the medicines of a family, for rules that mean the same ones. */
export const membersOf = (family: string, but = ''): string => {
  const line = ALLERGY_FAMILIES.split('\n').find(each => each.startsWith(`${family}|`));
  const medicines = line?.split('|')[3]?.split(',') ?? [];
  return medicines.filter(medicine => medicine !== but).join(', ');
};

/** Medicines without relatives, with their other names. */
export const STAND_ALONE = `
paracetamol=acetaminophen=Panadol, naloxone, nitrofurantoin=Macrodantin, clindamycin=Dalacin, chloramphenicol, linezolid=Zyvox
ethambutol, pyrazinamide, bedaquiline=Sirturo, clofazimine, dapsone, albendazole=Zentel
mebendazole=Vermox, ivermectin=Stromectol, diethylcarbamazine, praziquantel=Biltricide, griseofulvin, nystatin
amphotericin B, aciclovir=Zovirax, oseltamivir=Tamiflu, zidovudine, nevirapine, entecavir=Baraclude
verapamil=Isoptin, losartan=Cozaar, hydralazine=Apresoline, methyldopa=Aldomet, furosemide=frusemide=Lasix, hydrochlorothiazide
spironolactone=Aldactone, mannitol, amiodarone=Cordarone, digoxin=Lanoxin, adenosine, warfarin=Coumadin
rivaroxaban=Xarelto, clopidogrel=Plavix, streptokinase, tranexamic acid=Cyklokapron, phytomenadione=vitamin K=Konakion, salbutamol=albuterol=Ventolin
ipratropium=Atrovent, aminophylline, montelukast=Singulair, adrenaline=epinephrine=EpiPen, atropine, noradrenaline
dopamine, dobutamine, loratadine=Claratyne, chlorphenamine=Piriton, metformin=Glucophage, glucose
glucagon=GlucaGen, levothyroxine=Eltroxin, carbimazole=Neo-Mercazole, ranitidine=Zantac, aluminium-magnesium hydroxide=Mylanta, metoclopramide=Maxolon
ondansetron=Zofran, hyoscine butylbromide=Buscopan, loperamide=Imodium, oral rehydration salts, zinc sulfate, lactulose=Duphalac
bisacodyl=Dulcolax, senna=Senokot, ferrous sulfate=iron, folic acid, ferrous sulfate-folic acid=Fefol, vitamin A
thiamine, pyridoxine, hydroxocobalamin, calcium carbonate=Caltrate, calcium gluconate, potassium chloride=Slow-K
magnesium sulfate, sodium bicarbonate, sodium chloride, compound sodium lactate=Hartmann's, sodium valproate=Epilim, levetiracetam=Keppra
amitriptyline=Endep, haloperidol=Serenace, olanzapine=Zyprexa, risperidone=Risperdal, lithium carbonate=Lithicarb, benzatropine=Cogentin
levodopa-carbidopa=Sinemet, oxytocin=Syntocinon, ergometrine, misoprostol=Cytotec, medroxyprogesterone=Depo-Provera, levonorgestrel-ethinylestradiol=Microgynon
levonorgestrel=Jadelle, ketamine=Ketalar, neostigmine, allopurinol=Zyloprim, colchicine=Colgout, methotrexate
azathioprine=Imuran, cyclophosphamide, vincristine, doxorubicin, cisplatin, tamoxifen=Nolvadex
pilocarpine, permethrin=Lyclear, calamine, benzyl benzoate=Ascabiol, activated charcoal, acetylcysteine=Parvolex
magnesium hydroxide=milk of magnesia, tetanus immunoglobulin, sildenafil=Revatio, tamsulosin=Flomax, oxybutynin=Ditropan, erythropoietin=Eprex, filgrastim=Neupogen
hydroxycarbamide, penicillamine, celecoxib, etoricoxib, mesalazine, emtricitabine
gadolinium, MMR vaccine, lopinavir, ritonavir, lopinavir-ritonavir=Kaletra, zidovudine-lamivudine, atazanavir, darunavir
fluorouracil=5-FU, paclitaxel=Taxol, docetaxel=Taxotere, carboplatin, oxaliplatin, gemcitabine, capecitabine=Xeloda, etoposide
epirubicin, bleomycin, vinblastine, dacarbazine, ifosfamide, cytarabine, mercaptopurine, irinotecan, FOLFOX, CHOP, ABVD, CMF
calcium chloride, thiopental, etomidate, sugammadex, glycopyrronium, ephedrine, metaraminol, phenylephrine, vasopressin
dexmedetomidine, clonidine, sevoflurane, isoflurane, desflurane, halothane, nitrous oxide, oxygen, dantrolene, protamine, flumazenil
droperidol, cyclizine, parecoxib, carbetocin, carboprost, ergometrine-oxytocin=Syntometrine, Gelofusine
`;

/** What each of these holds, beside the products above. */
export const COMBINATIONS: Readonly<Record<string, readonly string[]>> = {
  'amoxicillin-clavulanate': ['amoxicillin', 'clavulanic acid'],
  'benzathine benzylpenicillin': ['benzylpenicillin', 'benzathine'],
  'piperacillin-tazobactam': ['piperacillin', 'tazobactam'],
  'co-trimoxazole': ['sulfamethoxazole', 'trimethoprim'],
  'rifampicin-isoniazid': ['rifampicin', 'isoniazid'],
  'artemether-lumefantrine': ['artemether', 'lumefantrine'],
  'sulfadoxine-pyrimethamine': ['sulfadoxine', 'pyrimethamine'],
  'tenofovir-lamivudine-dolutegravir': ['tenofovir', 'lamivudine', 'dolutegravir'],
  'abacavir-lamivudine': ['abacavir', 'lamivudine'],
  'zidovudine-lamivudine': ['zidovudine', 'lamivudine'],
  'lopinavir-ritonavir': ['lopinavir', 'ritonavir'],
  FOLFOX: ['fluorouracil', 'oxaliplatin', 'folinic acid'],
  CHOP: ['cyclophosphamide', 'doxorubicin', 'vincristine', 'prednisolone'],
  ABVD: ['doxorubicin', 'bleomycin', 'vinblastine', 'dacarbazine'],
  CMF: ['cyclophosphamide', 'methotrexate', 'fluorouracil'],
  'fluticasone-salmeterol': ['fluticasone', 'salmeterol'],
  'aluminium-magnesium hydroxide': ['aluminium hydroxide', 'magnesium hydroxide'],
  'ferrous sulfate-folic acid': ['ferrous sulfate', 'folic acid'],
  'levodopa-carbidopa': ['levodopa', 'carbidopa'],
  'levonorgestrel-ethinylestradiol': ['levonorgestrel', 'ethinylestradiol'],
  'silver sulfadiazine': ['sulfadiazine', 'silver'],
  'co-codamol': ['codeine', 'paracetamol'],
  'ergometrine-oxytocin': ['ergometrine', 'oxytocin'],
};

/** Allergens that speak against no medicine. */
export const NO_MEDICINE = `
Tree nuts, Cashews, Shellfish, Prawns, Shrimps, Crabs, Lobster, Crayfish, Fish, Tuna, Cow's milk, Milk, Dairy, Wheat, Gluten, Sesame, Bee venom, Bee stings, Insect venom, House dust, Dust, Dust mite, Pollen, Mould, Cats, Dogs, Wasps, Stings, Insect bites, Mosquito bites, Animal dander, Cat dander, Dog dander, Nickel, Adhesive plaster or tape, Sticking plaster, Elastoplast, Hay fever, Sulfites
`;

/** The same where nothing stands beside them: an "orange tablet" is a medicine, and what a kitchen has to ask about is none of its own. */
export const EVERYDAY = `
Seafood, Strawberry, Mango, Pineapple, Banana, Kiwi, Avocado, Papaya, Pawpaw, Tomato, Lemon, Citrus, Chocolate, Honey, Chicken, Pork, Beef, Red meat, Octopus, Squid, Coconut, Taro, Cassava, Onion, Garlic, Chilli, Black pepper, Mushroom, Beans, MSG, Perfume, Soap, Detergent, Smoke, Grass, Feathers, Wool, Cold, Heat, Sunlight, Cockroach, Ants, Jellyfish, Hair dye
`;
