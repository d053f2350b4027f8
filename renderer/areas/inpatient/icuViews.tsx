import { Suspense } from 'react';
import { hasWards } from '#core/access/features';
import type { Fields } from '#core/kit/answers';
import { screen } from '#ui/shell/screen';
import { type AroundViewsProps, given, initialOptions, type ViewTable, view } from '#ui/shell/viewTable';
import { inpatientScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** With the stay to open. */
    icuRounds: { admissionId?: string };
    icuAdmissions: Fields;
    newbornUnit: Fields;
  }
}

export const icuViews: ViewTable = {
  icuRounds: view(inpatientScreens.icuRounds, {
    offered: hasWards,
    props: initialOptions('icuRounds'),
    fresh: context => given(context, 'icuRounds')?.admissionId,
  }),
  icuAdmissions: view(inpatientScreens.icuAdmissions, { offered: hasWards }),
  newbornUnit: view(inpatientScreens.newbornUnit, { offered: hasWards }),
};

const Watch = screen(() => import('./icu/IcuAlertWatch').then(module => module.IcuAlertWatch));

/** Critical values reach whoever looks after these units on every view. */
export const AroundIcu = ({ user, onNavigate, children }: AroundViewsProps) => (
  <>
    {hasWards() && (
      <Suspense fallback={null}>
        <Watch user={user} onNavigate={onNavigate} />
      </Suspense>
    )}
    {children}
  </>
);
