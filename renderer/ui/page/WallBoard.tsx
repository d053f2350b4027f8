import { Button, UnstyledButton } from '@mantine/core';
import { useInterval } from '@mantine/hooks';
import { IconPlayerPauseFilled, IconPlayerPlayFilled, IconX } from '@tabler/icons-react';
import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { byServers } from '#core/http/serverTime';
import { useLayer } from '../dialogs/useLayer';
import './wall-board.css';

/** What a tile says at a glance. Each has a shape of its own, since colours are hard to tell apart from afar. */
export interface WallTone {
  label: string;
  icon: ComponentType<{ size?: string; 'aria-label'?: string; 'aria-hidden'?: boolean }>;
  /** A colour of the theme. */
  color: string;
  /** "fill" is what people look for, "edge" what needs somebody, "quiet" what nobody can use. */
  look?: 'fill' | 'edge' | 'quiet';
}

export interface WallTile {
  id: string;
  title: string;
  tone: WallTone;
  label: string;
  /** The label is a name: smaller, and never cut. */
  isName?: boolean;
  /** Where it belongs, in a colour of its own. */
  mark?: { text: string; color: string };
  left?: ReactNode;
  right?: ReactNode;
}

/** One screenful: a ward, a theatre day. */
export interface WallPage {
  id: string;
  name: string;
  figure: string;
  /** Its figure calls for attention. */
  isHigh?: boolean;
}

interface WallBoardProps {
  /** In capitals at the top left. */
  name: string;
  summary: string;
  pages: readonly WallPage[];
  page: number;
  onPage: (page: number) => void;
  /** The head of the present page: its name, place and figures. */
  head: ReactNode;
  /** Undefined while they load. */
  tiles: readonly WallTile[] | undefined;
  empty: string;
  tones: readonly WallTone[];
  /** "Ward": how a page is called in the hint at the foot. */
  what: string;
  /** When what is shown came, in milliseconds. */
  updatedAt: number;
  /** What is shown can't be refreshed: it is then marked as old. */
  isStale: boolean;
  onClose: () => void;
}

const SECONDS = 15;
/** More would be too small to read from four metres. */
const TILES = 20;

const partsOf = (tiles: readonly WallTile[] | undefined) =>
  Math.max(1, Math.ceil((tiles?.length ?? 0) / TILES));

/**
 * Which part of the tiles stands there: one after the other, then the next page. Somebody may stop it, and go on with
 * the arrow keys.
 */
function useTurning({ pages, page, onPage, tiles }: WallBoardProps) {
  const [turns, setTurns] = useState(true);
  const [part, setPart] = useState(0);
  const parts = partsOf(tiles);
  const shownPart = Math.min(part, parts - 1);

  const show = (index: number) => {
    setPart(0);
    onPage(index);
  };
  const go = (step: number) => show((page + step + pages.length) % Math.max(1, pages.length));
  const turn = () => (shownPart + 1 < parts ? setPart(shownPart + 1) : go(1));
  const clock = useInterval(turn, SECONDS * 1000);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page stands its whole time
  useEffect(() => {
    if (!turns) return;
    clock.start();
    return clock.stop;
  }, [turns, page, shownPart]);

  const latest = useRef(go);
  useEffect(() => {
    latest.current = go;
  });
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };
      const step = steps[event.key];
      // A button that has the focus is pressed by the blank too.
      if (event.key === ' ' && !(event.target instanceof HTMLButtonElement)) setTurns(on => !on);
      else if (step) latest.current(step);
      else return;
      event.preventDefault();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);

  return { turns, setTurns, show, part: shownPart, parts };
}

/**
 * A full-screen board for a screen on the wall, read from four metres: one page after the other, with all that
 * is old marked as old.
 */
export function WallBoard(props: WallBoardProps) {
  const { pages, page, tiles, tones, what, updatedAt, isStale, onClose } = props;
  const { turns, setTurns, show, part, parts } = useTurning(props);
  const root = useRef<HTMLDivElement>(null);
  const tabs = useRef<HTMLElement>(null);
  const layer = useLayer(onClose);
  useEffect(() => root.current?.focus(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tab of the present page stays in sight
  useEffect(() => {
    tabs.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [page]);

  const time = new Date(byServers(updatedAt || Date.now()));
  const shown = tiles?.slice(part * TILES, (part + 1) * TILES);
  return createPortal(
    <div {...layer}>
      <div
        className="ui-wall"
        role="dialog"
        aria-modal="true"
        aria-label={props.name}
        tabIndex={-1}
        ref={root}
      >
        <header className="ui-wall-bar">
          <strong>{props.name}</strong>
          <span>{props.summary}</span>
          <span className="ui-wall-time" data-stale={isStale || undefined}>
            {isStale ? 'Not updated since' : 'Updated'}{' '}
            <time>{time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', hour12: false })}</time>
          </span>
          <Button
            variant="default"
            leftSection={turns ? <IconPlayerPauseFilled size={14} /> : <IconPlayerPlayFilled size={14} />}
            onClick={() => setTurns(!turns)}
          >
            {turns ? 'Pause' : 'Resume'}
          </Button>
          <Button variant="default" leftSection={<IconX size={16} />} onClick={onClose}>
            Close
          </Button>
        </header>
        <nav className="ui-wall-tabs" aria-label={`${what}s`} ref={tabs}>
          {pages.map((each, index) => (
            <UnstyledButton
              key={each.id}
              aria-current={index === page || undefined}
              data-high={each.isHigh || undefined}
              onClick={() => {
                setTurns(false);
                show(index);
              }}
            >
              {each.name}
              <strong>{each.figure}</strong>
            </UnstyledButton>
          ))}
        </nav>
        <section className="ui-wall-head">
          {props.head}
          {parts > 1 && (
            <span className="ui-wall-part">
              {part + 1} of {parts}
            </span>
          )}
        </section>
        <div className="ui-wall-tiles">
          {shown?.map(tile => (
            <Tile key={tile.id} tile={tile} />
          ))}
          {shown?.length === 0 && <p className="ui-wall-empty">{props.empty}</p>}
        </div>
        <footer className="ui-wall-foot">
          {tones.map(({ label, icon: Icon, color }) => (
            <span className="ui-wall-key" key={label} style={{ color: `var(--mantine-color-${color}-7)` }}>
              <Icon size="1.3em" aria-hidden />
              <span>{label}</span>
            </span>
          ))}
          <span className="ui-wall-hint">
            {what} {pages.length ? page + 1 : 0}/{pages.length} ·{' '}
            {turns ? `Auto-rotating every ${SECONDS}s` : 'Paused'} · Press Esc to exit, Space to pause, Arrow
            keys to navigate
          </span>
        </footer>
      </div>
    </div>,
    document.body,
  );
}

/** Two lines hold so many letters, three smaller ones the next. */
const nameSize = ({ length }: string) => (length > 44 ? 'small' : length > 30 ? 'medium' : 'large');

function Tile({ tile }: { tile: WallTile }) {
  const { icon: Icon, color, look, label } = tile.tone;
  return (
    <article
      className="ui-wall-tile"
      data-look={look}
      data-name={tile.isName ? nameSize(tile.label) : undefined}
      style={{ '--wall': `var(--mantine-color-${color}-7)` } as object}
    >
      <div className="ui-wall-tile-head">
        <strong>{tile.title}</strong>
        <Icon size="2.3em" aria-label={label} />
      </div>
      {tile.mark && (
        <span className="ui-wall-mark" style={{ color: tile.mark.color }}>
          {tile.mark.text}
        </span>
      )}
      <span className="ui-wall-label">{tile.label}</span>
      <div className="ui-wall-tile-foot">
        <span>{tile.left}</span>
        <span>{tile.right}</span>
      </div>
    </article>
  );
}
