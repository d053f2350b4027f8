import { type ComponentProps, lazy, Suspense } from 'react';

const Modal = lazy(() =>
  import('../../body-maps/BodyMapDialog').then(module => ({ default: module.BodyMapDialog })),
);
const Panel = lazy(() =>
  import('../../body-maps/BodyMapsPanel').then(module => ({ default: module.BodyMapsPanel })),
);

/** A patient's body maps over any screen: mount it to open it. */
export const BodyMapModal = (props: ComponentProps<typeof Modal>) => (
  <Suspense fallback={null}>
    <Modal {...props} />
  </Suspense>
);

/** A patient's body maps as a part of a screen. */
export const BodyMapsPanel = (props: ComponentProps<typeof Panel>) => (
  <Suspense fallback={<p>Loading body maps…</p>}>
    <Panel {...props} />
  </Suspense>
);
