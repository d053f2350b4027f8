/*
 * Offers the form builder's screen as the view named `formBuilder`.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { formScreens } from './screens';

export const views: ViewTable = { formBuilder: view(formScreens.builder) };
