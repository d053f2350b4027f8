import { hasWards } from '#core/access/features';
import type { ViewTable } from '#ui/shell/viewTable';
import { bedViews } from './bedViews';
import { AroundIcu, icuViews } from './icuViews';

export const views: ViewTable = { ...bedViews, beds: { ...bedViews.beds!, offered: hasWards }, ...icuViews };

export const around = AroundIcu;
