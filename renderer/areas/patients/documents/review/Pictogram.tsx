import { VisuallyHidden } from '@mantine/core';
import { IconLock, IconPhoto, IconRepeat } from '@tabler/icons-react';

const ICONS = { '🔒': IconLock, '🔁': IconRepeat, '🖼': IconPhoto };

/** A sign of a text, drawn where the workstation's fonts may lack it. */
export function Pictogram({ of }: { of: keyof typeof ICONS }) {
  const Icon = ICONS[of];
  return (
    <>
      <VisuallyHidden component="span">{of}</VisuallyHidden>
      <Icon size="1.1em" aria-hidden className="rv-pictogram" />
    </>
  );
}
