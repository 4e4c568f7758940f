import { AuditInfo } from './audit-info';
import type { BaseObject } from './base/base-object';
import type { CashChange } from './cash-change';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface AuditData {
    place: Place | null;
    session: Session | null;
    /** What was put into the till by hand, less what was taken out. */
    cash: number | null;
    readonly cashchanges: readonly CashChange[];
}

export class AuditData extends DataObject {
    static {
        const names = { cashchange: 'cashchanges', auditinfo: 'auditinfos' };
        describe(this, 'AUDIT', { names, missing: { cash: 0 }, initial: { cash: null }, loose: ['session'] });
    }

    get auditinfo(): AuditInfo | null {
        return (this.GetChildren('auditinfos')[0] as AuditInfo | undefined) ?? null;
    }
}

/** The end of a till period. */
export class Audit extends AuditData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('AUDIT', objid, data, options);
    }

    /** Another till may have closed first, and taken in what stands in this one's list as well. */
    override get cashchanges(): readonly CashChange[] {
        return (this.GetChildren('cashchanges') as readonly CashChange[]).filter(({ audit }) => audit === this);
    }

    override get Children(): readonly BaseObject[] {
        return this.auditinfo ? [this.auditinfo, ...this.cashchanges] : this.cashchanges;
    }

    get IsValid(): boolean {
        return this.IsLoaded;
    }

    get IsCommited(): boolean {
        return Boolean(this.objid) && !this.ToInsert;
    }

    /** Works the summary out from the tickets that this device holds; to be called before the venue lists the closing. */
    ReloadInfo(): void {
        let info = this.auditinfo;
        if (!info) {
            info = new AuditInfo(null, this.data);
            info.audit = this;
            this.AddChild('auditinfos', info);
        }
        info.Reload();
        info.DoRefresh(info.table);
    }
}
