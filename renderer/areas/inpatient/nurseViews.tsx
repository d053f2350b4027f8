import { isFeatureVisible } from '#core/access/features';
import { getFacilityType, isBirthManagementEnabled } from '#core/session/sessionStore';
import type { ViewTable } from '#ui/shell/viewTable';
import { bedViews } from './bedViews';
import { AroundIcu, icuViews } from './icuViews';

/** Where the facility's features say nothing of it, only a clinic that delivers no babies has no wards. */
const hasWards = () =>
  isFeatureVisible('ipd', getFacilityType()?.toLowerCase() !== 'clinic' || isBirthManagementEnabled());

export const views: ViewTable = { beds: { ...bedViews.beds!, offered: hasWards }, ...icuViews };

export const around = AroundIcu;
