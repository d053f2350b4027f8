import { useState } from 'react';
import { nameInitials } from '#core/display/names';
import './people.css';

interface PersonAvatarProps {
  name: string;
  /** An address that the page may show: resolve stored keys first. */
  picture?: string;
  /** In pixels. */
  size?: number;
}

const colors = ['blue', 'teal', 'orange', 'violet', 'lime', 'cyan', 'indigo', 'green', 'pink'];

/** The same name has the same colour everywhere, which helps to find a person again. */
function colorOfName(name: string): string {
  let sum = 0;
  for (const character of name) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) % 9973;
  return colors[sum % colors.length]!;
}

/** A person's picture or initials; the name stands beside it, so it is silent. */
export function PersonAvatar({ name, picture, size = 32 }: PersonAvatarProps) {
  const [broken, setBroken] = useState('');
  const color = colorOfName(name);
  return (
    <span
      aria-hidden
      className="ui-avatar"
      style={{
        width: size,
        height: size,
        fontSize: Math.round(size * 0.4),
        color: `var(--mantine-color-${color}-light-color)`,
        background: `var(--mantine-color-${color}-light)`,
      }}
    >
      {picture && picture !== broken ? (
        <img src={picture} alt="" onError={() => setBroken(picture)} />
      ) : (
        nameInitials(name)
      )}
    </span>
  );
}
