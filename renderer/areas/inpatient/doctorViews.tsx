import type { ViewTable } from '#ui/shell/viewTable';
import { bedViews } from './bedViews';
import { AroundIcu, icuViews } from './icuViews';

export const views: ViewTable = { ...bedViews, ...icuViews };

export const around = AroundIcu;
