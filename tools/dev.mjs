// Serves the application with live reload, beside a server that restarts when its code changes.
import { context } from 'esbuild';
import { spawn } from 'node:child_process';
import { options } from './build-server.mjs';

const server = await context(options);
// The first build must be written before Node looks for it; watching alone doesn't wait for it.
await server.rebuild();
await server.watch();
const children = [
    spawn(process.execPath, ['--watch', '--enable-source-maps', 'dist/server/main.js'], { stdio: 'inherit' }),
    spawn('npx', ['ng', 'serve'], { stdio: 'inherit' }),
];
for (const child of children) child.once('exit', () => children.forEach(other => other.kill()));
