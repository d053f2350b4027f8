import type { ViewTable } from '#ui/shell/viewTable';
import { referralViews } from './referralViews';

export const views: ViewTable = referralViews;
