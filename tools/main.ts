import { CommandFailure } from './lib/CommandFailure.ts';

const commands = import.meta.glob<{ run(args: string[]): Promise<void> }>([
  './{start,test,check,dev,look,bench,build,longSync,longDay}.ts',
]);

// Awaited here: TypeScript files can be loaded only until this module has finished.
const [name, ...args] = process.argv.slice(2);
try {
  const { run } = await commands[`./${name}.ts`]!();
  await run(args);
} catch (error) {
  // What a command words itself, and what the build finds in a file, needs no stack.
  const isWorded = error instanceof CommandFailure || (error instanceof Error && 'errors' in error);
  console.error(isWorded ? `\n${error.message.replace(/\n +at .*/g, '')}\n` : error);
  process.exitCode = 1;
}
