import { findProgram } from '../server/find-program';
import { installPackage } from './install-package';

/** Runs once before all unit tests: some check signatures with a tool that is not ours. */
export default function (): void {
    if (!findProgram('xmlsec1')) installPackage('xmlsec1');
}
