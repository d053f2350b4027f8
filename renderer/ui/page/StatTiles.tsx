import { Paper, SimpleGrid, Skeleton, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import './page.css';

export interface StatTile {
  label: string;
  /** Undefined while it loads; null when it could not be loaded, which is not zero. */
  value: ReactNode;
  detail?: ReactNode;
  /** Colours a figure that calls for action, such as "critical"; a zero calls for none. */
  color?: string;
  onClick?: () => void;
  /** The list below shows what the tile counts. */
  pressed?: boolean;
}

interface StatTilesProps {
  tiles: readonly StatTile[];
  most?: number;
  /** One low card in one line, for figures above a list: the work begins right below. */
  flat?: boolean;
}

/** The figures on top of a dashboard. */
export function StatTiles({ tiles, most = 6, flat }: StatTilesProps) {
  if (flat)
    return (
      <Paper className="ui-tiles-flat" withBorder radius="lg">
        {tiles.map(tile => (
          <Tile key={tile.label} {...tile} />
        ))}
      </Paper>
    );
  // More than fit beside each other stand in two rows, as even as they go.
  const columns = Math.min(most, Math.ceil(tiles.length / Math.ceil(tiles.length / most)) || 1);
  return (
    <SimpleGrid cols={{ base: 2, sm: 3, md: columns }} spacing="sm" mb="md">
      {tiles.map(tile => (
        <Tile key={tile.label} {...tile} />
      ))}
    </SimpleGrid>
  );
}

function Tile(tile: StatTile) {
  const { label, value, detail, color, onClick, pressed } = tile;
  // Its line stays free while it loads, so that nothing below moves.
  const shownDetail = detail || (value === undefined && 'detail' in tile && '\u00a0');
  const content = (
    <>
      <Text size="sm" c="dimmed" textWrap="balance">
        {label}
      </Text>
      {value === undefined ? (
        <div className="ui-tile-value">
          <Skeleton height={16} width={56} display="inline-block" />
        </div>
      ) : (
        <Text
          className="ui-tile-value"
          fw={700}
          c={color && value !== 0 && value !== '0' ? `${color}.7` : undefined}
          title={value === null ? 'Could not be loaded' : undefined}
        >
          {value ?? '—'}
        </Text>
      )}
      {shownDetail && (
        <Text size="xs" c="dimmed" className="ui-tile-detail">
          {shownDetail}
        </Text>
      )}
    </>
  );
  return onClick ? (
    <Paper
      component="button"
      type="button"
      aria-pressed={pressed}
      onClick={onClick}
      className="ui-tile"
      withBorder
      radius="lg"
    >
      {content}
    </Paper>
  ) : (
    <Paper className="ui-tile" withBorder radius="lg">
      {content}
    </Paper>
  );
}
