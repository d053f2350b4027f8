const words = (entries: Readonly<Record<string, string>>) =>
  Object.entries(entries).map(([value, label]) => ({ value, label }));

export const DISCIPLINES = words({
  emergency: 'Emergency',
  medical: 'Medicine',
  surgical: 'Surgery',
  orthopaedic: 'Orthopaedics',
  obgyn: 'O & G',
  paediatric: 'Paediatrics',
  anaesthetics: 'Anaesthetics',
  mental_health: 'Mental health',
});

export const DISPOSITIONS = words({
  home: 'Home',
  ward: 'Ward',
  icu: 'Intensive care',
  theatre: 'Operating theatre',
  other_facility: 'Another facility',
  police_custody: 'Police custody',
  mortuary: 'Mortuary',
});

export const CONDITIONS_AT_DISPOSITION = words({
  stable: 'Stable',
  improved: 'Improved',
  unchanged: 'Unchanged',
  serious: 'Serious',
  critical: 'Critical',
  deceased: 'Deceased',
});
