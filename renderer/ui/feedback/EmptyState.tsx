import { Button, Text, Title } from '@mantine/core';
import { type EmptyStateType, emptyStatePicture } from './emptyStatePictures';
import './feedback.css';

interface EmptyStateProps {
  /** Chooses the picture only. */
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
  const { type = 'data', title = 'No Data Found', description, action, customIcon } = props;
  const size = props.size && Object.hasOwn(heights, props.size) ? props.size : 'medium';
  return (
    <div className={`empty-state empty-state-${size}`}>
      <img src={customIcon || emptyStatePicture(type)} alt="" height={heights[size]} />
      <Title order={3} fz={size === 'small' ? 'md' : 'lg'}>
        {title}
      </Title>
      {description && (
        <Text size="sm" c="dimmed" maw={440}>
          {description}
        </Text>
      )}
      {action && (
        <Button mt="xs" onClick={action.onClick}>
          {action.label}
        </Button>
      )}
    </div>
  );
}
