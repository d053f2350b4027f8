/** What general practitioners count by: each condition is known by its words, in the counts as on the screen. */
export const GP_CONDITIONS = [
  'Acute Respiratory Infection',
  'Influenza-like Illness',
  'Suspected Dengue',
  'Suspected Malaria',
  'Watery Diarrhoea',
  'Bloody Diarrhoea',
  'Fever and Rash',
  'Cough for over Two Weeks',
  'Skin Infection',
  'Injury',
  'High Blood Pressure',
  'Diabetes',
] as const;
export type GpCondition = (typeof GP_CONDITIONS)[number];
