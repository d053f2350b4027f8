import { given, initialOptions, type ViewTable, view } from '#ui/shell/viewTable';
import { inpatientScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** With the ward to open. */
    beds: { wardId?: string };
    /** With the ward whose beds are shown, or the form for a new ward of this type. */
    bedsManagement: { wardId?: string; newWardType?: string };
  }
}

/** The same for everybody who works with beds; what they may do there follows from their rights. */
export const bedViews: ViewTable = {
  beds: view(inpatientScreens.beds, {
    props: initialOptions('beds'),
    // Another ward asked for begins there, whatever was open before.
    fresh: context => given(context, 'beds')?.wardId,
  }),
  bedsManagement: view(inpatientScreens.bedsManagement, {
    props: context => ({
      onBack: () => context.onNavigate('beds'),
      initialOptions: given(context, 'bedsManagement'),
    }),
    keep: (options, former) => (options === null ? former : (options ?? {})),
  }),
};
