/** What the newest deaths of the register have come to, one after the other; the first two have no autopsy. */
export const AUTOPSY_STATES = [
  ...[
    '',
    'in_progress',
    'pending',
    'assigned',
    'in_progress',
    'completed',
    'pending',
    'completed',
    'assigned',
  ],
  ...['in_progress', 'completed', 'reviewed', 'pending', 'assigned', 'cancelled', 'reviewed', 'finalized'],
  ...['finalized', 'finalized', 'cancelled', 'finalized', 'reviewed', 'finalized', 'finalized', 'cancelled'],
  ...['finalized', 'finalized'],
];

const NUMBER_OF_FIRST = 40;
export const caseNumberOf = (index: number, died: string): string =>
  `PM-${died.slice(0, 4)}-${String(NUMBER_OF_FIRST - index).padStart(3, '0')}`;
