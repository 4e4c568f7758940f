// Serves the application with live reload, beside a server that restarts when its code changes.
import { context } from 'esbuild';
import { spawn } from 'node:child_process';
import { options } from './build-server.mjs';

await (await context(options)).watch();
const children = [
    spawn(process.execPath, ['--watch', '--enable-source-maps', 'dist/server/main.js'], { stdio: 'inherit' }),
    spawn('npx', ['ng', 'serve'], { stdio: 'inherit' }),
];
for (const child of children) child.once('exit', () => children.forEach(other => other.kill()));
