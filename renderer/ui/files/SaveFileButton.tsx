import { Button, type ButtonProps } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { Action } from '../data/useAction';

interface SaveFileButtonProps extends Omit<ButtonProps, 'loading' | 'leftSection'> {
  /** Makes the file and saves it; its `ActionError` stands where the screen has room. */
  of: Action<[]>;
  title?: string;
  children?: ReactNode;
}

/** Saves what a screen shows as a file. */
export const SaveFileButton = ({ of, children = 'Export CSV', ...button }: SaveFileButtonProps) => (
  <Button
    variant="default"
    leftSection={<IconDownload size={16} />}
    loading={of.busy}
    onClick={() => of.run()}
    {...button}
  >
    {children}
  </Button>
);
