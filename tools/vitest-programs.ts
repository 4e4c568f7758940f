import { findProgram, installPackage } from './programs';

/** Runs once before all unit tests: some check signatures with a tool that is not ours. */
export default function (): void {
    if (!findProgram('xmlsec1')) installPackage('xmlsec1');
}
