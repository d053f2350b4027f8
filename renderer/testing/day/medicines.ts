/** What the small hospital's pharmacy has; the last one is kept under lock. */
export const MEDICINES = [
  { name: 'Paracetamol', strength: '500 mg', drugCode: 'D-1', isControlledDrug: false },
  { name: 'Amlodipine', strength: '5 mg', drugCode: 'D-2', isControlledDrug: false },
  { name: 'Morphine', strength: '10 mg', drugCode: 'D-3', isControlledDrug: true },
] as const;

export const ON_THE_SHELF = 60;
