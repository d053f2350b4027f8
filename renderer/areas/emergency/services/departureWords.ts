import { choicesOf } from '#core/kit/words';

/** A choice that is sent by its code. */
export interface Choice {
  value: string;
  label: string;
}

const words = (entries: readonly (readonly [value: string, label: string])[]): readonly Choice[] =>
  entries.map(([value, label]) => ({ value, label }));

/** How somebody leaves the emergency department, and what their visit is then. */
export const ED_OUTCOME_TO_STATUS: Readonly<Record<string, string>> = {
  discharge: 'discharged',
  lahord: 'left_against_medical_advice',
  absconded: 'left_against_medical_advice',
  death: 'deceased',
  transfer_to_ward: 'admitted',
};

export const ED_OUTCOMES = words([
  ['discharge', 'Discharged, home or elsewhere'],
  ['transfer_to_ward', 'Admitted to a ward'],
  ['lahord', 'Left hospital at own risk'],
  ['absconded', 'Absconded'],
  ['death', 'Died in the emergency department'],
]);

export const ED_DIAGNOSIS_CATEGORIES = words([
  ['medical', 'Medical'],
  ['trauma', 'Trauma'],
  ['surgical', 'Surgical'],
  ['obgyn', 'O & G'],
  ['paediatric', 'Paediatric'],
]);

export const TRAUMA_MECHANISMS = words([
  ['mva_mta', 'MVA / MTA'],
  ['falls', 'Falls'],
  ['domestic_assault', 'Domestic Assault'],
  ['police_assault', 'Police Assault'],
  ['rascal_assault', 'Rascal Assault'],
  ['other_physical_assault', 'Other Physical Assault'],
  ['deliberate_self_inflicted', 'Deliberate Self-Inflicted Injury'],
  ['sports_injury', 'Sports Injury'],
  ['industrial_accident', 'Industrial Accident'],
  ['other_accident', 'Other Accident'],
  ['other', 'Other'],
]);

export const TRAUMA_SITES = words([
  ['scalp_head', 'Scalp / Head'],
  ['face', 'Face'],
  ['neck_spine', 'Neck / Spine'],
  ['chest', 'Chest'],
  ['abdomen', 'Abdomen'],
  ['flank', 'Flank'],
  ['upper_lower_back', 'Upper / Lower Back'],
  ['upper_limb', 'Upper Limb'],
  ['lower_limb', 'Lower Limb'],
  ['pelvis', 'Pelvis'],
  ['multiple_sites', 'Multiple Sites'],
  ['other', 'Other'],
]);

export const TRAUMA_TYPES = words([
  ['head_injury', 'Head Injury'],
  ['facial', 'Facial'],
  ['spinal', 'Spinal'],
  ['penetrating_blunt_chest', 'Penetrating / Blunt Chest'],
  ['penetrating_blunt_abdominal', 'Penetrating / Blunt Abdominal'],
  ['gunshot_wound', 'Gunshot Wound'],
  ['knife_axe_wound', 'Knife / Axe Wound'],
  ['fracture', 'Closed / Compound Fracture'],
  ['dislocation', 'Dislocation'],
  ['pelvic', 'Pelvic'],
  ['human_animal_bite', 'Human / Animal Bite'],
  ['crush', 'Crush'],
  ['wounds_lacerations', 'Other Wounds / Lacerations'],
  ['multiple_injuries', 'Multiple Injuries'],
  ['burns', 'Burns'],
  ['foreign_body', 'Foreign Body'],
  ['other', 'Other'],
]);

/** What somebody came with, by the category of their diagnosis; injuries have words of their own. */
export const ED_SYNDROMES: Readonly<Record<string, readonly Choice[]>> = {
  medical: words([
    ['abdominal_swelling', 'Abdominal Swelling'],
    ['acute_confusion', 'Acute Confusion'],
    ['acute_gastroenteritis', 'Acute Gastroenteritis'],
    ['acute_respiratory_infection', 'Acute Respiratory Infection'],
    ['anaemia', 'Anaemia'],
    ['cardiorespiratory_arrest', 'Cardiorespiratory Arrest'],
    ['chronic_gastroenteritis', 'Chronic Gastroenteritis'],
    ['chronic_respiratory_infection', 'Chronic Respiratory Infection'],
    ['complicated_malaria', 'Complicated Malaria'],
    ['heart_failure', 'Heart Failure'],
    ['joint_pain_swelling', 'Joint Pain & Swelling'],
    ['lymphadenopathy', 'Lymphadenopathy'],
    ['oedema', 'Oedema'],
    ['peptic_ulcer_disease', 'Peptic Ulcer Disease'],
    ['seizures', 'Seizures'],
    ['simple_malaria', 'Simple Malaria'],
    ['unconscious_coma', 'Unconscious / Coma'],
    ['uti', 'UTI'],
    ['central_chest_pain', 'Central Chest Pain'],
    ['diabetes', 'Diabetes'],
    ['drowning', 'Drowning'],
    ['hypertension', 'Hypertension'],
    ['insect_bite', 'Insect Bite'],
    ['marine_envenomation', 'Marine Envenomation'],
    ['mental_illness', 'Mental Illness'],
    ['overdose_poisoning', 'Overdose / Poisoning'],
    ['severe_asthma', 'Severe Asthma'],
    ['simple_asthma', 'Simple Asthma'],
    ['snake_bite', 'Snake Bite'],
    ['stroke_cva', 'Stroke / CVA'],
    ['typhoid', 'Typhoid'],
    ['tuberculosis', 'Tuberculosis'],
    ['pneumonia', 'Pneumonia'],
    ['other', 'Other'],
  ]),
  surgical: words([
    ['abscess_cellulitis', 'Abscess / Cellulitis'],
    ['appendicitis', 'Appendicitis'],
    ['arthritis', 'Arthritis'],
    ['bowel_obstruction', 'Bowel Obstruction'],
    ['cholecystitis', 'Cholecystitis'],
    ['haemorrhoids', 'Haemorrhoids'],
    ['lumps_bumps', 'Lumps & Bumps'],
    ['malignancy', 'Malignancy'],
    ['obstructed_hernia', 'Obstructed Hernia'],
    ['peritonitis', 'Peritonitis'],
    ['pop_removal', 'POP Removal'],
    ['renal_colic', 'Renal Colic'],
    ['simple_hernia', 'Simple Hernia'],
    ['suture_removal', 'Suture Removal'],
    ['ulcers', 'Ulcers'],
    ['urethral_obstruction', 'Urethral Obstruction'],
    ['wound_breakdown', 'Wound Breakdown'],
    ['other', 'Other'],
  ]),
  obgyn: words([
    ['threatened_abortion', 'Threatened Abortion'],
    ['incomplete_abortion', 'Incomplete Abortion'],
    ['complete_abortion', 'Complete Abortion'],
    ['ectopic_pregnancy', 'Ectopic Pregnancy'],
    ['acute_pid', 'Acute PID'],
    ['chronic_pid', 'Chronic PID'],
    ['antepartum_haemorrhage', 'Antepartum Haemorrhage'],
    ['postpartum_haemorrhage', 'Postpartum Haemorrhage'],
    ['postpartum_fever', 'Postpartum Fever'],
    ['retained_placenta', 'Retained Placenta'],
    ['pih', 'Pregnancy-Induced Hypertension'],
    ['hyperemesis', 'Hyperemesis'],
    ['malaria_in_pregnancy', 'Malaria in Pregnancy'],
    ['anaemia_in_pregnancy', 'Anaemia in Pregnancy'],
    ['uti_in_pregnancy', 'UTI in Pregnancy'],
    ['antenatal_chest_infection', 'Antenatal Chest Infection'],
    ['malignancy', 'Malignancy'],
    ['dub', 'Dysfunctional Uterine Bleeding'],
    ['genital_trauma', 'Genital Trauma'],
    ['sexual_assault', 'Sexual Assault'],
    ['delivery', 'Delivery'],
    ['other', 'Other'],
  ]),
  paediatric: words([
    ['urti', 'Upper Respiratory Tract Infection'],
    ['pneumonia', 'Pneumonia'],
    ['diarrhoea_dehydration', 'Diarrhoea / Dehydration'],
    ['neonatal_sepsis', 'Neonatal Sepsis'],
    ['malaria', 'Malaria'],
    ['anaemia', 'Anaemia'],
    ['malnutrition', 'Malnutrition'],
    ['seizures', 'Seizures'],
    ['other', 'Other'],
  ]),
};

/** Why somebody was in the emergency department for more than twelve hours. */
export const LOS_REASONS = words([
  ['complicated_patients', 'Complicated patients with advanced underlying illnesses'],
  ['delay_radiologic', 'Delay in performing radiologic processes'],
  ['inadequate_nursing_care', 'Inadequate Nursing Care'],
  ['tests_without_emergency_indication', 'Order of tests without emergency indication by residents'],
  ['lab_sample_response_time', 'Time of sending sample and response from laboratory'],
  ['delay_initial_visit', 'Delay in the initial visit in emergency department'],
  ['delay_responding_consultations', 'Delay in responding to consultations'],
  ['patient_handover_problems', 'Problems in patient handover processes'],
  ['delay_ed_decision_making', 'Delay decision making in ED and admission to other departments'],
  ['services_refusing_transfer', 'Services not wanting to transfer patients with decisions to their service'],
  ['shortage_of_beds', 'Shortage of beds in specialized departments'],
]);

export const DISCIPLINES = choicesOf({
  emergency: 'Emergency',
  medical: 'Medicine',
  surgical: 'Surgery',
  orthopaedic: 'Orthopaedics',
  obgyn: 'O & G',
  paediatric: 'Paediatrics',
  anaesthetics: 'Anaesthetics',
  mental_health: 'Mental health',
});

export const DISPOSITIONS = choicesOf({
  home: 'Home',
  ward: 'Ward',
  icu: 'Intensive care',
  theatre: 'Operating theatre',
  other_facility: 'Another facility',
  police_custody: 'Police custody',
  mortuary: 'Mortuary',
});

export const CONDITIONS_AT_DISPOSITION = choicesOf({
  stable: 'Stable',
  improved: 'Improved',
  unchanged: 'Unchanged',
  serious: 'Serious',
  critical: 'Critical',
  deceased: 'Deceased',
});
