/*
 * Draws one row of an episode list and the placeholder seen while such a list loads. The row keeps
 * no state: the tab that renders it supplies every text and the click handler. Whether a document
 * is published changes the tag, the byline and the look of the button.
 */
import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { Tag } from '#ui/badges/Tag';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import './episodes.css';

interface EpisodeCardProps {
  badge: ReactNode;
  title: string;
  /** Marks after the title. */
  marks?: ReactNode;
  detail: string;
  diagnosis?: string;
  /** "Report published" or "Summary published", once it is. */
  published?: string;
  /**
   * Seen only when published is set as well; a name alone is not shown.
   */
  publishedBy?: string;
  /**
   * Left undefined, the row has no button.
   */
  open?: { label: string; onClick: () => void };
}

/** An operation or a stay, with the document that closes it. */
export function EpisodeCard(props: EpisodeCardProps) {
  const { badge, title, marks, detail, diagnosis, published, publishedBy, open } = props;
  return (
    <li className="pst-card">
      <div>
        <p className="pst-head">
          {badge}
          <b>{title}</b>
          {marks}
          {published && <Tag color="good">{published}</Tag>}
        </p>
        <p>{detail}</p>
        {diagnosis && <p className="pst-quiet">{diagnosis}</p>}
        {published && publishedBy && <p className="pst-quiet">Published by {publishedBy}</p>}
      </div>
      {open && (
        <Button size="xs" variant={published ? 'light' : 'default'} onClick={open.onClick}>
          {open.label}
        </Button>
      )}
    </li>
  );
}

export const EpisodesLoading = ({ says }: { says: string }) => (
  <>
    <p className="pst-loading">{says}</p>
    <SkeletonRows rows={3} />
  </>
);
