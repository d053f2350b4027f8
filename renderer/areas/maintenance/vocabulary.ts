import { vocabulary } from '#ui/badges/vocabulary';
import {
  CONDITION_WORDS,
  FREQUENCY_WORDS,
  KIND_WORDS,
  MOVEMENT_WORDS,
  OUTCOME_WORDS,
  PRIORITY_WORDS,
  PURCHASE_WORDS,
  SOURCE_WORDS,
  STAGE_WORDS,
  STATUS_WORDS,
} from './services/maintenanceWords';

export * from './services/maintenanceWords';

export const MAINTENANCE_PRIORITY_LABELS = vocabulary(PRIORITY_WORDS);
export const MAINTENANCE_STAGE_LABELS = vocabulary(STAGE_WORDS);
export const MAINTENANCE_STATUS_LABELS = vocabulary(STATUS_WORDS);
export const REQUEST_SOURCE_LABELS = vocabulary(SOURCE_WORDS);
export const INSPECTION_OUTCOMES = vocabulary(OUTCOME_WORDS);
export const PROCUREMENT_STATUSES = vocabulary(PURCHASE_WORDS);
export const PROCUREMENT_KINDS = vocabulary(KIND_WORDS);
export const ASSET_CONDITIONS = vocabulary(CONDITION_WORDS);
export const SERVICING_FREQUENCY_LABELS = vocabulary(FREQUENCY_WORDS);
export const STOCK_MOVEMENT_TYPES = vocabulary(MOVEMENT_WORDS);
