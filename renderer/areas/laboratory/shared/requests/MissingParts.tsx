import { Alert } from '@mantine/core';

/** Says above a list from several sources which of them could not be read. */
export const MissingParts = ({ of }: { of: readonly string[] }) =>
  of.length > 0 && (
    <Alert role="alert" color="warning" mb="md">
      Missing here, since they could not be loaded: {of.join(' and ')}.
    </Alert>
  );
