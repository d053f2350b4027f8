/*
 * Offers the one theatre administration screen under two view names, which differ only in their
 * initial tab.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { theatreScreens } from './screens';

const theatres = (initialTab: string) =>
  view(theatreScreens.administration, { props: () => ({ initialTab }), fresh: () => initialTab });

export const views: ViewTable = {
  operatingTheatres: theatres('board'),
  theatreUtilization: theatres('utilization'),
};
