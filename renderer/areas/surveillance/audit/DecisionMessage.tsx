import { Text } from '@mantine/core';

/** How a decision went: what begins with a tick is good news. */
export const DecisionMessage = ({ text }: { text: string }) =>
  text ? (
    <Text role="status" size="sm" fw={500} my="sm" c={text.startsWith('✓') ? 'green.8' : 'red.7'}>
      {text}
    </Text>
  ) : null;
