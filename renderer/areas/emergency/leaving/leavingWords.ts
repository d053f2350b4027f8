/*
 * Holds three fixed lists for the discharge form. Each key is the value that the form carries and
 * each text is what people read, so a text can be reworded freely while a changed key changes the
 * data.
 */
import { choicesOf } from '#core/kit/words';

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
