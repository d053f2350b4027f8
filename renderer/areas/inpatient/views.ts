import { IconActivityHeartbeat, IconBed } from '@tabler/icons-react';
import { hasWards } from '#core/access/features';
import { type AboveViews, areaViews, given, initialOptions } from '#ui/shell/areaViews';
import type { IcuScope } from './icu/loadStays';

declare module '#ui/shell/views' {
  interface Views {
    /** With the ward to open. */
    beds: { wardId?: string };
    /** With the ward whose beds are shown, or the form for a new ward of this type. */
    bedsManagement: { wardId?: string; newWardType?: string };
    icuAdmissions: NoOptions;
    /** With the stay to open, or whose patients somebody was looking at. */
    icuRounds: { admissionId?: string; scope?: IcuScope };
    newbornUnit: NoOptions;
    /** With the tab to open: "ipd", "discharge" … */
    'patient-worklist': { tab?: string };
  }
}

export const views = areaViews({
  beds: {
    label: 'Beds & Wards',
    icon: IconBed,
    for: ['admin', 'doctor', 'nurse'],
    offered: hasWards,
    open: () => import('./beds/BedsAndWardsPage').then(m => m.BedsAndWardsPage),
    props: initialOptions('beds'),
    // Another ward asked for begins there, whatever was open before.
    fresh: context => given(context, 'beds')?.wardId,
    but: { admin: { offered: undefined }, nurse: { label: 'Beds' } },
  },
  icuAdmissions: {
    label: 'ICU & HDU',
    icon: IconActivityHeartbeat,
    for: ['admin', 'doctor', 'nurse'],
    offered: hasWards,
    open: () => import('./icu/IcuAdmissionsPage').then(m => m.IcuAdmissionsPage),
    but: { doctor: { label: undefined } },
  },
  icuRounds: {
    label: 'ICU & HDU Rounds',
    icon: IconActivityHeartbeat,
    for: ['admin', 'doctor', 'nurse'],
    offered: hasWards,
    open: () => import('./icu/IcuRoundsPage').then(m => m.IcuRoundsPage),
    props: initialOptions('icuRounds'),
    // An alert leads to its patient, also a second time, after somebody else was chosen there.
    afresh: options => Boolean(options?.admissionId),
    but: { admin: { label: undefined }, nurse: { label: undefined } },
  },
  'patient-worklist': {
    for: ['admin'],
    open: () => import('./worklist/PatientWorklistPage').then(m => m.PatientWorklistPage),
    props: initialOptions('patient-worklist'),
    keep: (options, former) => options ?? former,
  },
  bedsManagement: {
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./setup/WardsAndBedsPage').then(m => m.WardsAndBedsPage),
    props: context => ({
      onBack: () => context.onNavigate('beds'),
      initialOptions: given(context, 'bedsManagement'),
    }),
    keep: (options, former) => (options === null ? former : (options ?? {})),
  },
  newbornUnit: {
    for: ['admin', 'doctor', 'nurse'],
    offered: hasWards,
    open: () => import('./nicu/NewbornUnitPage').then(m => m.NewbornUnitPage),
  },
});

/** Critical values reach whoever looks after these units on every view. */
export const above: AboveViews = {
  for: ['doctor', 'nurse'],
  offered: hasWards,
  open: () => import('./icu/IcuAlertWatch').then(m => m.IcuAlertWatch),
};
