import { type CSSProperties, Fragment, type ReactNode } from 'react';
import './feedback.css';

type Length = number | string;

interface SkeletonProps {
  variant?: 'line' | 'text' | 'title' | 'icon' | 'circle' | 'avatar' | 'badge' | 'btn' | (string & {});
  /** A number is pixels; a text is a length such as "60%". */
  width?: Length;
  height?: Length;
  radius?: Length;
  className?: string;
  style?: CSSProperties;
}

/** One grey shape in the place of something that still loads. */
export function Skeleton({ variant = 'line', width, height, radius, className, style }: SkeletonProps) {
  const given: CSSProperties = { ...style };
  if (width !== undefined) given.width = width;
  if (height !== undefined) given.height = height;
  if (radius !== undefined) given.borderRadius = radius;
  const names = ['mk-skel', `mk-skel-${variant}`, className].filter(Boolean).join(' ');
  return <span className={names} style={given} aria-hidden="true" />;
}

export default Skeleton;

interface SkeletonRepeatProps {
  count?: number;
  children: ReactNode | ((index: number) => ReactNode);
}

export function SkeletonRepeat({ count = 3, children }: SkeletonRepeatProps) {
  return Array.from({ length: Math.max(0, count) }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
    <Fragment key={index}>{typeof children === 'function' ? children(index) : children}</Fragment>
  ));
}
