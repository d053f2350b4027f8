/*
 * Joins the bed, ICU and worklist screens into one table; the worklist keeps its former options
 * when it is opened without new ones.
 */
import { initialOptions, type ViewTable, view } from '#ui/shell/viewTable';
import { bedViews } from './bedViews';
import { icuViews } from './icuViews';
import { inpatientScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** With the tab to open: "ipd", "discharge" … */
    'patient-worklist': { tab?: string };
  }
}

export const views: ViewTable = {
  ...bedViews,
  ...icuViews,
  'patient-worklist': view(inpatientScreens.worklist, {
    props: initialOptions('patient-worklist'),
    keep: (options, former) => options ?? former,
  }),
};
