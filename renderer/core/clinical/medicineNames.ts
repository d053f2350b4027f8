/**
 * What else the same medicine is called, in Britain, America and Africa: usual name=others. Brands of families and of medicines
 * without relatives stand in `allergyFamilies.ts`. No name of two meanings belongs here. A hospital's pharmacist has to confirm
 * it before use.
 */
export const OTHER_NAMES = `
paracetamol=APAP=Tylenol=Calpol=Perfalgan=PCM
ibuprofen=Advil=Motrin
diclofenac=Voltarol=Cataflam
naproxen=Aleve
ketorolac=Toradol
morphine=Oramorph=Sevredol=Zomorph=MST=MST Continus=Kapanol=MSO4=morph
oxycodone=OxyContin=OxyNorm=Endone
pethidine=Demerol=peth
fentanyl=Duragesic=Sublimaze=fent
remifentanil=remi=Ultiva
alfentanil=alfent=Rapifen
naloxone=Narcan
tramadol=Ultram=Zydol
amoxicillin=amox
ampicillin=ampi
amoxicillin-clavulanate=amoxicillin-clavulanic acid=coamoxiclav=amoxiclav=Clavulin=co-amox=amox-clav
clavulanic acid=clavulanate
benzylpenicillin=benzyl penicillin=penicillin G=Pen G=crystalline penicillin=X-Pen=benpen
benzathine benzylpenicillin=benzathine penicillin=benzathine penicillin G=benzathine benzyl penicillin=penicillin benzathine=penicillin G benzathine=Penadur
procaine benzylpenicillin=procaine penicillin=procaine penicillin G=penicillin G procaine
phenoxymethylpenicillin=phenoxymethyl penicillin=penicillin V=penicillin VK=Pen V=Pen VK
flucloxacillin=floxacillin=fluclox
piperacillin-tazobactam=Zosyn=pip-tazo=piptaz
cefazolin=Ancef=Kefzol=cefaz
ceftriaxone=ceftriax
cefuroxime=Zinacef=Zinnat
cefotaxime=Claforan
vancomycin=vanc=vanco
gentamicin=gent=genta
metronidazole=metro
clindamycin=clinda
co-trimoxazole=cotrimoxazole=cotrim=TMP-SMX=SMX-TMP=trimethoprim-sulfamethoxazole=sulfamethoxazole-trimethoprim
rifampicin-isoniazid-pyrazinamide-ethambutol=RHZE=HRZE
pyrazinamide=PZA
artemether-lumefantrine=AL=Lonart=Riamet
sulfadoxine-pyrimethamine=SP
amphotericin B=amphotericin
liposomal amphotericin B=liposomal amphotericin=AmBisome
zidovudine=AZT=ZDV=Retrovir
nevirapine=NVP=Viramune
dolutegravir=DTG=Tivicay
lopinavir-ritonavir=LPV/r=Aluvia
glyceryl trinitrate=nitroglycerin=trinitroglycerin=GTN=Nitrostat
hydrochlorothiazide=HCTZ
warfarin=Marevan
enoxaparin=Lovenox
tranexamic acid=TXA
phytomenadione=phytonadione=vitamin K1
beclometasone=beclomethasone
dexamethasone=Decadron=dexa
hydrocortisone=hydrocort
noradrenaline=norepinephrine=Levophed=norad
chlorphenamine=chlorpheniramine
glibenclamide=glyburide
insulin=human insulin=insulin human
insulin soluble=soluble insulin=regular insulin=insulin regular=neutral insulin=Humulin R=Humulin S=Novolin R
insulin isophane=isophane insulin=isophane=NPH insulin=insulin NPH=NPH=Humulin N=Humulin I=Novolin N=Insulatard
insulin biphasic=biphasic insulin=biphasic isophane insulin=mixed insulin=premixed insulin=insulin 70/30=insulin 30/70=Humulin M3=Humulin 70/30=Novolin 70/30=NovoMix=Humalog Mix25=Humalog Mix50
insulin aspart=NovoRapid=NovoLog
insulin lispro=Humalog
insulin glulisine=Apidra
insulin glargine=Basaglar=Toujeo
insulin detemir=Levemir
insulin degludec=Tresiba
glucose=dextrose=D5W=D10W=D50W=D50
levothyroxine=thyroxine=Synthroid=Euthyrox
metoclopramide=Reglan=Plasil
ondansetron=ondans
hyoscine butylbromide=hyoscine N-butylbromide=scopolamine butylbromide=butylscopolamine
oral rehydration salts=ORS
aluminium-magnesium hydroxide=Maalox
ferrous sulfate=FeSO4
folic acid=folate
vitamin A=retinol
colecalciferol=cholecalciferol=vitamin D3=vitamin D
thiamine=vitamin B1
pyridoxine=vitamin B6
hydroxocobalamin=vitamin B12
potassium chloride=KCl
magnesium sulfate=MgSO4
sodium bicarbonate=NaHCO3=sodium bicarb=bicarb
sodium chloride=NaCl=normal saline=saline=N/S
compound sodium lactate=Ringer's lactate=lactated Ringer's=RL
suxamethonium=succinyl choline=Scoline=Anectine=Quelicin=sux=suxa
rocuronium=Esmeron=roc
vecuronium=vec=Norcuron
atracurium=atrac=Tracrium
cisatracurium=cisatrac=Nimbex
pancuronium=Pavulon
mivacurium=Mivacron
sugammadex=Bridion
neostigmine=neostig
glycopyrronium=glycopyrrolate=glyco=Robinul
metaraminol=Aramine
bupivacaine=bupi
ropivacaine=ropi=Naropin
levobupivacaine=Chirocaine
prilocaine=Citanest
lidocaine=ligno=lido
thiopental=thiopentone=thio=thiopental sodium=sodium thiopental=Pentothal
etomidate=Amidate=Hypnomidate
dexmedetomidine=Precedex
sevoflurane=sevo
isoflurane=Forane
halothane=Fluothane
oxygen=O2
nitrous oxide=N2O=Entonox
midazolam=Dormicum=Versed=midaz
phenobarbital=phenobarb
phenytoin=Epanutin
sodium valproate=valproate=valproic acid=divalproex=Depakote=Depakene
haloperidol=Haldol
lithium carbonate=lithium=Priadel=Lithobid
benzatropine=benztropine
levodopa-carbidopa=carbidopa-levodopa=co-careldopa
oxytocin=Pitocin=synto
ergometrine=ergonovine
medroxyprogesterone=DMPA
methotrexate=MTX
doxorubicin=Adriamycin
vincristine=Oncovin
mercaptopurine=6-MP
hydroxycarbamide=hydroxyurea
erythropoietin=epoetin
filgrastim=G-CSF
activated charcoal=charcoal
acetylcysteine=N-acetylcysteine=NAC
sildenafil=Viagra
`;
