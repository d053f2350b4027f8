import { Tag } from './Tag';
import { usualColor } from './usualColors';

/** A state in its usual colour, for words that no vocabulary holds. */
export const StateTag = ({ children }: { children: string }) => (
  <Tag color={usualColor(children) ?? 'neutral'}>{children}</Tag>
);
