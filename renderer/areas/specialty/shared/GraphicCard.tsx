import type { ReactNode } from 'react';
import { PageCard } from '#ui/page/PageCard';
import './graphic-card.css';

interface GraphicCardProps {
  title: string;
  /** Beside the title. */
  hint?: ReactNode;
  /** What the drawing shows, for those who can't see it. */
  label: string;
  /** Of the drawing's own units; it is scaled to the card. */
  width: number;
  height: number;
  /** The drawing grows no wider than this. */
  most?: number;
  foot?: ReactNode;
  children: ReactNode;
}

/** A drawing of fixed proportions with its title and its legend. */
export const GraphicCard = ({ title, hint, foot, ...drawing }: GraphicCardProps) => (
  <PageCard title={title} tools={hint && <small className="gc-hint">{hint}</small>}>
    <Graphic {...drawing} />
    {foot && <p className="gc-foot">{foot}</p>}
  </PageCard>
);

/** The drawing alone. */
export const Graphic = ({
  label,
  width,
  height,
  most,
  children,
}: Omit<GraphicCardProps, 'title' | 'hint' | 'foot'>) => (
  <svg
    className="gc"
    role="img"
    aria-label={label}
    viewBox={`0 0 ${width} ${height}`}
    style={{ maxWidth: most }}
  >
    {children}
  </svg>
);

/** A coloured mark of a legend. */
export const LegendDot = ({
  color,
  ring,
  children,
}: {
  color: string;
  ring?: string;
  children: ReactNode;
}) => (
  <span className="gc-key">
    <i style={{ background: color, borderColor: ring ?? color }} /> {children}
  </span>
);
