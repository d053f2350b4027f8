import type { CSSProperties } from 'react';
import './icon.css';

const files = import.meta.glob<string>('../assets/icons/*.svg', {
  eager: true,
  query: '?url',
  import: 'default',
});

/** The address of an icon file of the kit, by its name: `iconUrl('patient.svg')`. */
export function iconUrl(file: string): string {
  return files[`../assets/icons/${file}`] ?? file;
}

interface ShellIconProps {
  file: string;
  size?: number;
  /** Alternative text; without it the icon is decoration. */
  label?: string;
}

/** Draws an icon file in the colour of the text around it. */
export function ShellIcon({ file, size = 20, label }: ShellIconProps) {
  const style = { '--icon': `url("${iconUrl(file)}")`, width: size, height: size } as CSSProperties;
  if (!label) return <span className="sh-icon" style={style} aria-hidden="true" />;
  return <span className="sh-icon" style={style} role="img" aria-label={label} />;
}
