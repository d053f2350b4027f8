/** A medicine of a regimen against sexually transmitted infections, as the clinic orders it. */
export interface StiDose {
  medicationName: string;
  dosage: number;
  dosageUnit: string;
  route: string;
  frequency: string;
  instructions: string;
  duration?: number;
  durationUnit?: string;
}

type Amount = readonly [amount: number, unit: string, route: string, often?: string, days?: number];
const dose = (
  medicationName: string,
  [dosage, dosageUnit, route, frequency = 'stat', duration]: Amount,
  instructions = '',
): StiDose => ({
  medicationName,
  dosage,
  dosageUnit,
  route,
  frequency,
  instructions,
  ...(duration && { duration, durationUnit: 'days' }),
});

/**
 * Doses against sexually transmitted infections. Sources: WHO 2021, for gonorrhoea CDC 2021 (WHO 2024 gives 1 g of
 * ceftriaxone); a hospital chooses one guideline and confirms each before use.
 */
export const STI_DOSES = {
  ceftriaxone: dose('Ceftriaxone', [500, 'mg', 'intramuscular']),
  azithromycin: dose('Azithromycin', [1000, 'mg', 'oral']),
  cefixime: dose('Cefixime', [400, 'mg', 'oral']),
  gentamicin: dose('Gentamicin', [240, 'mg', 'intramuscular']),
  benzathine: dose('Benzathine benzylpenicillin', [2_400_000, '[IU]', 'intramuscular']),
  doxycycline: (days: number) => dose('Doxycycline', [100, 'mg', 'oral', 'twice_daily', days], 'with food'),
  metronidazole: (days: number) =>
    dose('Metronidazole', [400, 'mg', 'oral', 'twice_daily', days], 'no alcohol'),
} as const;
