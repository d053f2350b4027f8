import type { ComponentProps } from 'react';
import { Awaited, screen } from '#ui/shell/screen';

const Modal = screen(() => import('../../body-maps/BodyMapDialog').then(module => module.BodyMapDialog));
const Panel = screen(() => import('../../body-maps/BodyMapsPanel').then(module => module.BodyMapsPanel));

/** A patient's body maps over any screen: mount it to open it. */
export const BodyMapModal = (props: ComponentProps<typeof Modal>) => (
  <Awaited fallback={null}>
    <Modal {...props} />
  </Awaited>
);

/** A patient's body maps as a part of a screen. */
export const BodyMapsPanel = (props: ComponentProps<typeof Panel>) => (
  <Awaited fallback={<p>Loading body maps…</p>}>
    <Panel {...props} />
  </Awaited>
);
