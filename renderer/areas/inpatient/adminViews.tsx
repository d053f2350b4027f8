import type { ViewTable } from '#ui/shell/viewTable';
import { bedViews } from './bedViews';

export const views: ViewTable = { ...bedViews };
