/*
 * Passes the emergency views on unchanged, typed as a view table.
 */
import type { ViewTable } from '#ui/shell/viewTable';
import { emergencyViews } from './emergencyViews';

export const views: ViewTable = emergencyViews;
