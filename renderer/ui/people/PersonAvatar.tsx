import { Avatar, type MantineSize } from '@mantine/core';
import { nameInitials } from '#core/display/names';

interface PersonAvatarProps {
  name: string;
  /** An address that the page may show: resolve stored keys first. */
  picture?: string;
  size?: MantineSize | number;
}

const colors = ['blue', 'teal', 'orange', 'violet', 'lime', 'cyan', 'indigo', 'green', 'pink'];

/** The same name has the same colour everywhere, which helps to find a person again. */
export function colorOfName(name: string): string {
  let sum = 0;
  for (const character of name) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) % 9973;
  return colors[sum % colors.length]!;
}

/** A person's picture or initials; the name stands beside it, so it is silent. */
export function PersonAvatar({ name, picture, size = 32 }: PersonAvatarProps) {
  return (
    <Avatar src={picture} alt="" size={size} color={colorOfName(name)} aria-hidden>
      {nameInitials(name)}
    </Avatar>
  );
}
