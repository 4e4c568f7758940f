import { findProgram } from '../server/upkeep/find-program';
import { installPackage } from './install-package';

/** Runs once before all unit tests: some check what we make with programs that are not ours. */
export default function (): void {
    if (!findProgram('xmlsec1')) installPackage('xmlsec1');
    if (!findProgram('cupsd')) installPackage('cups');
}
