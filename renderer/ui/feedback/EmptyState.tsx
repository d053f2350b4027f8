import { Button, Text, Title } from '@mantine/core';
import { type EmptyStateType, emptyStatePicture } from './emptyStatePictures';
import './feedback.css';

interface EmptyStateProps {
  /** Chooses the picture only; without it an empty tray, and none where it is small. */
  type?: EmptyStateType | (string & {});
  title?: string;
  description?: string;
  /** The one thing that fills the list. */
  action?: { label: string; onClick: () => void };
  /** The address of an image in place of the type's picture. */
  customIcon?: string;
  size?: 'small' | 'medium' | 'large' | (string & {});
}

const heights: Record<string, number> = { small: 64, medium: 96, large: 128 };

/** What a list, table or panel shows when there is nothing to show. */
export function EmptyState(props: EmptyStateProps) {
  const { type, title = 'No Data Found', description, action, customIcon } = props;
  const size = props.size && Object.hasOwn(heights, props.size) ? props.size : 'medium';
  // In a small card the sentence is enough, unless its picture tells more than "nothing".
  const picture = customIcon || ((type || size !== 'small') && emptyStatePicture(type ?? 'inbox'));
  return (
    <div className={`empty-state empty-state-${size}`}>
      {picture && <img src={picture} alt="" height={heights[size]} />}
      <Title order={3} fz={size === 'small' ? 'md' : 'lg'}>
        {title}
      </Title>
      {description && (
        <Text size="sm" c="dimmed" maw={440} style={{ textWrap: 'balance' }}>
          {description}
        </Text>
      )}
      {action && (
        // In a card among others the page's own main button stays the only one.
        <Button mt="xs" variant={size === 'small' ? 'default' : 'filled'} onClick={action.onClick}>
          {action.label}
        </Button>
      )}
    </div>
  );
}
