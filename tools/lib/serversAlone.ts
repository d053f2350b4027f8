import { startServers } from '#servers/main';

const servers = await startServers();
process.send?.(servers.address);
// Whoever started them may be ended without a word.
process.once('disconnect', () => process.exit());
