import { lazyDialog } from '#ui/dialogs/lazyDialog';

// What screens of births, children and patients show of the newborn unit.
export { formatVitalNumber } from '../icu/icuVitals';
export { reasonText } from '../nicu/historyTexts';
export { MarkWardAsNicuDialog } from '../nicu/MarkWardAsNicuDialog';
export { NewestNicuValues } from '../nicu/NewestNicuValues';
export { NicuBedField, NicuBedSelect } from '../nicu/NicuBedSelect';
export { NicuCapacityBanner } from '../nicu/NicuCapacityBanner';
export { NicuStayFlags, NicuVitalsDueChip } from '../nicu/NicuStayFlags';
export { byNeed, nicuValues, withWaitingReadings } from '../nicu/nicuVitals';
export { UnitNotes } from '../nicu/UnitNotes';
export { useNicuCapacity } from '../nicu/useNicuCapacity';

/** A baby's cot in the unit, and the care team. */
export const NicuCotMapDialog = lazyDialog(() =>
  import('../nicu/NicuCotMapDialog').then(module => module.NicuCotMapDialog),
);
export const NicuDischargeDialog = lazyDialog(() =>
  import('../nicu/NicuDischargeDialog').then(module => module.NicuDischargeDialog),
);
/** What is measured at the cot. */
export const NicuVitalsDialog = lazyDialog(() =>
  import('../nicu/NicuVitalsDialog').then(module => module.NicuVitalsDialog),
);
/** A patient's stays there; nothing for whoever never was. */
export const NicuHistoryCard = lazyDialog(() =>
  import('../nicu/NicuHistoryCard').then(module => module.NicuHistoryCard),
);
