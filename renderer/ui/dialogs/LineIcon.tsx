import {
  IconAlertTriangle,
  IconBan,
  IconCash,
  IconCheck,
  IconList,
  IconPackage,
  IconUser,
} from '@tabler/icons-react';

const drawings = {
  user: IconUser,
  check: IconCheck,
  list: IconList,
  ban: IconBan,
  warn: IconAlertTriangle,
  box: IconPackage,
  cash: IconCash,
};

interface LineIconProps {
  /** Any other name draws the list. */
  name?: keyof typeof drawings | (string & {});
  size?: number;
}

/** The outline icons of detail panels, in the colour of the text around them. */
export function LineIcon({ name = 'list', size = 16 }: LineIconProps) {
  const Drawing = Object.hasOwn(drawings, name) ? drawings[name as keyof typeof drawings] : drawings.list;
  return <Drawing size={size} stroke={1.8} aria-hidden="true" />;
}
