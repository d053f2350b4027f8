/*
 * Draws the frame of a report card and decides what stands in it: a skeleton, an error with a
 * retry button, a note that there is nothing, or the content. `AnalyticsCard` settles the loading
 * state, the title row and the height, then hands the same props to `CardBody`, which chooses
 * among the other three. The state comes from a `section`, from the separate `loading`, `error`
 * and `onRetry` props, or from both. Nothing is fetched here; a retry only calls back.
 */
import { Button, Group, Skeleton, Stack, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { InTurn } from '#ui/data/InTurn';
import { Oldness } from '#ui/data/Loaded';
import { useFormerHeight } from '#ui/data/useFormerHeight';
import { PageCard } from '#ui/page/PageCard';
import type { AnalyticsSection } from './useAnalyticsSection';
import './reports.css';

export interface AnalyticsCardAction {
  /**
   * Also the React key in `CardActions`, so the labels of one card have to differ.
   */
  label: string;
  onClick: () => void;
  disabled?: boolean;
  title?: string;
}

/**
 * Returns a fragment, so that the buttons become direct children of the caller's `Group` and get
 * its spacing.
 */
export const CardActions = ({ of }: { of: readonly AnalyticsCardAction[] }) => (
  <>
    {of.map(({ label, onClick, disabled, title: hint }) => (
      <Button
        key={label}
        variant="default"
        size="compact-sm"
        disabled={disabled}
        title={hint}
        onClick={onClick}
      >
        {label}
      </Button>
    ))}
  </>
);

interface AnalyticsCardProps<T> {
  title: ReactNode;
  subtitle?: ReactNode;
  /** Of which time the figures are, where that is not the period of the page: "now", "last 6 months". */
  time?: string;
  actions?: readonly AnalyticsCardAction[];
  /** Gives loading, error and retry by itself, and its data to the content. */
  section?: AnalyticsSection<T>;
  /**
   * Either this or the section's own loading is enough to show the skeleton.
   */
  loading?: boolean;
  /**
   * A string is shown as it is; anything else that is truthy gives a general sentence.
   */
  error?: unknown;
  /** With a section: decides by its data. */
  empty?: boolean | ((data: T) => boolean);
  emptyText?: string;
  emptyHint?: string;
  /**
   * Goes before the section's own retry.
   */
  onRetry?: () => void;
  skeleton?: ReactNode;
  /** Lists and tables reach the edges. */
  flush?: boolean;
  className?: string;
  /**
   * The function form receives the section's data, so it is of use only together with a `section`.
   */
  children?: ReactNode | ((data: T) => ReactNode);
}

const standardSkeleton = (
  <Stack gap="sm" p="md" pt={0} aria-hidden>
    {['60%', '90%', '75%'].map(width => (
      <Skeleton key={width} height={12} width={width} />
    ))}
    <Skeleton height={96} />
  </Stack>
);

/** One card of a page of reports: it loads, fails and is tried again without the others. */
export function AnalyticsCard<T>(props: AnalyticsCardProps<T>) {
  const { title, subtitle, time, actions = [], section, flush, className } = props;
  const isLoading = Boolean(props.loading || section?.loading);
  // The height is applied as a minimum only while loading, so that the card does not shrink to its
  // skeleton and move what is below it.
  const { content, height } = useFormerHeight(!isLoading);
  // With its data come buttons beside the time, which would push it aside.
  const isTimed = time && !isLoading;
  // Actions stay while loading, the time does not. With neither, `tools` is undefined and no empty
  // row is drawn.
  const tools =
    isTimed || actions.length > 0 ? (
      <Group gap="xs" wrap="nowrap">
        {isTimed && (
          <Text size="xs" c="gray.7">
            {time}
          </Text>
        )}
        <CardActions of={actions} />
      </Group>
    ) : undefined;
  // `data-plain` ends in `|| undefined` because React would write a false value out as the text
  // "false", and a selector for the bare attribute would still match.
  return (
    <div
      ref={content}
      className={`rp-card ${className ?? ''}`}
      style={isLoading ? { display: 'grid', minHeight: height } : undefined}
      data-plain={!flush || Boolean(subtitle) || (section && section.data === undefined) || undefined}
    >
      <PageCard title={title} tools={tools} flush>
        {subtitle && (
          <Text size="sm" c="gray.7" px="md" mt={-8} pb="xs">
            {subtitle}
          </Text>
        )}
        {section?.data !== undefined && <Oldness from={section.of} />}
        <InTurn ready={!isLoading} placeholder={props.skeleton ?? standardSkeleton}>
          {() => <CardBody {...props} />}
        </InTurn>
      </PageCard>
    </div>
  );
}

/**
 * The order of the checks matters: the error comes before emptiness, so that a failed load is not
 * shown as "No data".
 */
function CardBody<T>(props: AnalyticsCardProps<T>) {
  const { section, emptyText = 'No data for this period.', emptyHint, flush, children } = props;
  const data = section?.data;
  // A failed refresh keeps what stands.
  const error = props.error || (data === undefined && section?.error);
  const onRetry = props.onRetry ?? section?.retry;
  // An `error` given as a prop shows even where the section has data; the section's own error
  // shows only where it has none.
  if (error)
    return (
      <Stack gap="xs" align="flex-start" px="md" pb="md" role="alert">
        <Text size="sm" c="red.7">
          {`⚠ ${typeof error === 'string' ? error : 'Could not load this section.'}`}
        </Text>
        {onRetry && (
          <Button variant="default" size="compact-sm" onClick={onRetry}>
            Retry
          </Button>
        )}
      </Stack>
    );
  // Without a section `data` is undefined in spite of the cast, and the functions for `empty` and
  // `children` have to bear that.
  const isEmpty = typeof props.empty === 'function' ? props.empty(data as T) : props.empty;
  if (isEmpty)
    return (
      <Stack gap={4} px="md" py="lg" align="center">
        <Text size="sm" c="gray.7">
          {emptyText}
        </Text>
        {emptyHint && (
          <Text size="xs" c="dimmed">
            {emptyHint}
          </Text>
        )}
      </Stack>
    );
  return (
    <div className={flush ? undefined : 'rp-card-body'}>
      {typeof children === 'function' ? children(data as T) : children}
    </div>
  );
}
