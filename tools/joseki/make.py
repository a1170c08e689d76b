"""Makes joseki.<language>.json from the lines that count.cpp found. Usage: make.py tree.txt"""
import sys,json,math,heapq,hashlib,os
from board import Board
from shapes import shape,edge
from words import *
import small
HERE=os.path.dirname(os.path.abspath(__file__))
class Node: pass
def load(f):
    ns=[]
    for l in open(f):
        a=list(map(int,l.split())); n=Node(); _,par,mv,n.n,n.end,n.win=a[:6]
        n.own=[o/n.n/k for o,k in zip(a[6:],(9,12,12,25))] # corner, right, top, centre: 1 when Black owned all of it at the end of the game
        n.c='BW'[mv>>10]; n.at=(18-(mv&1023)//19,(mv&1023)%19); n.ch=[]; n.up=ns[par] if par>=0 else None; n.id=len(ns)
        if n.up: n.up.ch.append(n)
        ns.append(n)
    return ns[0]
def label(p,size=19): return 'ABCDEFGHJKLMNOPQRST'[p[0]]+str(size-p[1])
def won(n): # by those who played the move
    w=(n.win/n.n+1)/2; return w if n.c=='B' else 1-w
def walk(root,s):
    for x in s.split():
        root=next((c for c in root.ch if c.c+label(c.at)==x),None)
        if not root: return None
    return root
# name, nodes at most, first moves, lines that belong to another family, fewest games of a branch
FAMILIES=[('star-knight',560,['BQ16 WR14'],['BQ16 WR14 WO17','BQ16 WR14 WO16'],60),
('star-33',170,['BQ16 WR17'],[],25),
('star-other',150,['BQ16 WQ14','BQ16 WR13','BQ16 WQ13','BQ16 WR16'],[],25),
('star-two',180,['BQ16 WR14 WO17','BQ16 WR14 WO16'],[],60),
('star-second',200,['BQ16 BR14 WR17','BQ16 BR14 WQ18','BQ16 BR14 WP18','BQ16 BR14 WO17','BQ16 BR13 WR17','BQ16 BR13 WQ17','BQ16 BR13 WO17'],[],60),
('34-low',440,['BR16 WP17'],[],60),
('34-high',540,['BR16 WP16'],[],60),
('34-far',210,['BR16 WO17','BR16 WO16'],[],60),
('34-enclosed',110,['BR16 BP17','BR16 BP16','BR16 BO17'],[],25),
('33',110,['BR17 WQ16','BR17 WR14','BR17 WQ14','BR17 WR15'],[],25),
('53',210,['BR15 WQ17','BR15 WP16','BR15 WR17','BR15 WP17'],[],25),
('54',150,['BQ15 WQ17','BQ15 WR17','BQ15 WP17'],[],25)]
# Answers that everybody knows, though each is played seldom.
USUAL=['BQ16 WR14 '+m for m in ('BR15','BQ11','BR11','BQ12','BQ10','BR10')]
USUAL+=['BR16 WP17 '+m for m in ('BN16','BL16','BN17','BM17')]+['BR16 WP16 '+m for m in ('BM16','BP15','BN16')]
# Taisha goes on in so many ways that none of them comes to a usual end.
USUAL+=['BR15 WQ17 BO16 WQ15 BQ16 WP16 BR16 WP17 BP15 WQ14 BR17 WO17 '+m for m in ('BP13 WP14 BO15 WO14 BN14','BP14 WQ13 BP13 WQ12 BP12 WQ11')]
# Moves that lose games by the numbers (see mistakes) and were looked at by hand: wrong on the board as well.
CHECKED=set("""BQ16 WR14 BQ13
BQ16 WR14 BS16
BQ16 WR14 BO17 WS16 BR13 WQ13 BR12 WQ14 BQ12
BQ16 WR14 BR12 WO17 BR15
BQ16 WR14 BR12 WO17 BP17
BQ16 WR14 BR12 WO17 BP15
BQ16 WR14 BR12 WO17 BQ14 WR17 BR15
BQ16 WR14 BR12 WO17 BQ14 WR17 BQ17 WR16 BR15
BQ16 WR14 BR12 WO17 BQ14 WQ13 BR13 WR17
BQ16 WR14 BR12 WO16 BQ14 WQ13 BR13 WQ17 BR15 WR17 BM17
BQ16 WR14 BO16 WS16 BR13 WS13 BS14 WR12 BR15
BQ16 WR14 BO17 WS16 BR13 WS13 BS14 WS15
BQ16 WR14 BO17 WS16 BR13 WS13 BS14 WR12 BR15
BQ16 WR17 BR16 WQ17 BP17 WP18 BS17 WS18 BO18 WS16 BQ18
BQ16 WR14 WO17 BO16 WN16 BO15 WR17 BR16
BQ16 BR13 WQ17 BR17 WP17 BR16
BQ16 BR13 WO17 BM17 WM18 BL18
BR16 WP17 BL17 WQ15 BR15 WQ14 BR13 WR17 BR14
BR16 WP17 BM16 WK17 BP16
BR16 WP17 BL17 WR13 BQ17
BR16 WP16 BN17 WR17 BS17 WQ17 BR13 WN15 BN16 WM15 BL16 WS15 BS16 WR15 BQ15
BR16 WP16 BN17 WR17 BR13 WS16
BR16 WP16 BP17 WQ16 BQ17 WR15 BO16 WS16
BR16 WP16 BP17 WQ16 BQ17 WR15 BO16 WR17 BS16 WR18 BQ14
BR16 WO17 BP16 WQ18 BP18
BQ15 WQ17 BO16 WR15 BR16""".split('\n'))
SAID={}
for l in open(os.path.join(HERE,'said.txt')):
    if not l.startswith('#'): k,t=l.strip().split(' = '); SAID[k]=tuple(x.strip() for x in t.split(' | ')); assert len(SAID[k])==5,k
def line(n):
    r=[]
    while n.up: r.append(n.c+label(n.at)); n=n.up
    return ' '.join(r[::-1])
def onwards(c):
    """c and what was played most after it, until both sides have left; None when the records stop before."""
    out=[c]
    while out[-1].end<.5*out[-1].n:
        p=out[-1]; nx=[k for k in p.ch if k.n>=12]; k=max(nx,key=lambda k:k.n) if nx else None
        if len(out)>45: return None
        if not k or k.n<.22*p.n and p.end>=.3*p.n: return out if p.end>=.3*p.n else None
        if k.n<.12*p.n: return None
        out.append(k)
    return out
def mistakes(p,kept):
    """Moves that won clearly less often than the usual ones, with the answer that most found, and a better one to look up."""
    if p.n<200 or not p.up: return
    o=[c for c in p.ch if c.c!=p.c and c.n>=20]
    for c in o:
        oth=[k for k in o if k is not c and k.n>=max(100,.1*p.n)]
        if not oth or c.n<40 or line(c) not in CHECKED: continue
        n=sum(k.n for k in oth); d=sum(won(k)*k.n for k in oth)/n-won(c); sure=d/math.sqrt(.25/c.n+.25/n)
        reply=[k for k in c.ch if k.c!=c.c and k.n>=.4*c.n and won(k)>=.56]
        if d>=.09 and sure>=2.6 and won(c)<=.43 and reply: yield c,reply[0],max([k for k in oth if k.id in kept] or oth,key=won)
def choose(root,fam):
    key,most,starts,ban,least=fam; starts=[s for s in (walk(root,s) for s in starts) if s]; ban=[walk(root,b) for b in ban]; kept={}; bad={}; punish=set(); heap=[]
    def below(n):
        while n:
            if n in starts: return True
            n=n.up
    def add(n):
        if n.up and n.id not in kept: add(n.up); kept[n.id]=n
    def push(n):
        for c in n.ch:
            if c.id not in kept and c not in ban and c.n>=max(least,.05*n.n): heapq.heappush(heap,(-c.n*min(1,4*c.n/n.n),c.id,c))
    starts=[s for s in starts if onwards(s) or any(onwards(c) for c in s.ch[:4])]
    for s in starts+[s for s in (walk(root,s) for s in USUAL) if s and below(s)]:
        for n in onwards(s) or [s]: add(n)
    for n in list(kept.values()):
        if below(n): push(n)
    while heap and len(kept)<most:
        c=heapq.heappop(heap)[2]
        if c.id in kept: continue
        way=onwards(c)
        if way:
            for n in way: add(n)
            for n in way: push(n)
    for n in list(kept.values()):
        if below(n):
            for c,r,better in mistakes(n,kept):
                if c not in ban:
                    for k in [c]+(onwards(r) or [r]): add(k)
                    bad[c.id]=better; punish.add(r.id)
    return kept,bad,punish
def fill(t,**v):
    """A phrase in all languages; a value may itself be one phrase a language."""
    r=[]
    for i in range(5): r.append(t[i].format(**{k:(x[i] if isinstance(x,tuple) else x) for k,x in v.items()}))
    r[2]=korean(r[2]); return tuple(r)
def join(parts):
    r=[]
    for i in range(5):
        s=''
        for p in parts:
            x=p[i]
            if x[-1] not in '.。': x+='.' if i in(0,2) else '。'
            s+=(' ' if s and i in(0,2) else '')+x
        r.append(s)
    return tuple(r)
def regions(b,n):
    """Who has the corner and the sides when the line ends: what the stones show and how the games ended must agree."""
    r={'B':[],'W':[]}; E={q:edge(q) for q in b.s}
    def reach(cells):
        t=0
        for u,v in cells:
            best=sorted((abs(a-u)+abs(e-v),b.s[q]) for q,(a,e) in E.items())
            d=best[0][0]; s={c for x,c in best if x==d}
            if len(s)==1 and d<=4: t+=1 if 'B' in s else -1
        return t/len(cells)
    for k,(name,cells) in enumerate((('corner',[(u,v) for u in range(3) for v in range(3)]),('right',[(u,v) for u in range(3) for v in range(5,9)]),('top',[(u,v) for v in range(3) for u in range(5,9)]))):
        s=reach(cells); o=n.own[k]; need=.18 if k==0 else .13
        if o>need and s>.3: r['B'].append(name)
        if o<-need and s<-.3: r['W'].append(name)
    for c in 'BW':
        if r[c]==['right','top']: r[c]=['sides']
        if len(r[c])==3: r[c]=['all']
    return r
def listed(names):
    t=REGION[names[0]]
    for x in names[1:]: t=tuple(korean(a+g+z) for a,g,z in zip(t,AND,REGION[x]))
    return t
CALM={'attach33','diagonalAttach','approachKnight','approachOne','approachLarge','approachTwo','approachFar','approachLow','approachHigh','otherSide','pincer1l','pincer1h','pincer2l','pincer2h','pincer3l','pincer3h','counterPincer','ext1','ext2','ext3','ext4','slide','jump','jump2','knight','large','diagonal','under','onTop','beside','hane','block','inv33','p33','p34','p44','point','shoulder','knightPress','press','push','descend','encKnight','encOne','encLarge','encTwo','check','invade'}
used=set()
def build(root,fam,first):
    kept,bad,punish=choose(root,fam); count=[first]; out=[]
    def one(n,b,hist,parent,branch):
        c=n.c; e='W' if c=='B' else 'B'; name,val=shape(b,n.at,c,hist); b=b.copy(); taken=b.play(n.at,c); assert taken is not None,line(n)
        kids=[k for k in n.ch if k.id in kept]; kids=[k for k in kids if not any(o.at==k.at and o.n>k.n for o in kids)]; r={'id':count[0],'boardSize':19,'parentId':parent,'c':c,'at':n.at}; count[0]+=1
        r['name']=NAMED.get(line(n)) or fill(SHAPE[name],at=label(n.at),**val); r['shape']=name; r['line']=line(n); r['own']=[round(o,2) for o in n.own]; parts=[]
        if not hist: r['comment']=FAMILY[fam[0]]; r['category']=POINTNAME[fam[0].split('-')[0]]; r['hash']=hashlib.sha256(fam[0].encode()).hexdigest()[:16]
        else:
            sib=n.up.n; r['tags']='%d%%'%max(1,round(100*n.n/sib)); r['category']='mistake' if n.id in bad else 'answer' if n.id in punish else 'main' if n is max((k for k in n.up.ch if k.id in kept),key=lambda k:k.n) else 'variation'
            if len(hist)>1 and hist[-1][1]==c and name not in('encKnight','encOne','encLarge','encTwo'): parts.append(fill(TENUKI,o=side(e)))
            if n.id in bad: parts+=[fill(MISTAKE,k=round(100*won(n))),fill(BETTER,at=label(bad[n.id].at))]
            elif n.id in punish: parts.append(PUNISH)
            hit=[q for q in b.near(n.at) if b.s.get(q)==e and len(b.group(q)[1])==1]
            if hit and len(b.group(n.at)[1])>1:
                k=b.runs(hit[0],60)
                if k>=8: parts.append(fill(LADDER,e=side(e)))
            if line(n) in SAID and n.id not in bad: parts.append(SAID[line(n)]); used.add(line(n))
            if not kids:
                w=regions(b,n)
                if w['B'] and w['W']:
                    a,z=('B','W') if 'corner' in w['B'] or 'corner' not in w['W'] else ('W','B')
                    parts.append(fill(HAS2,a=side(a),b=side(z),r=listed(w[a]),s=listed(w[z])))
                elif w['B'] or w['W']:
                    a='B' if w['B'] else 'W'; parts.append(fill(HAS1,a=side(a),r=listed(w[a])))
                if len(parts)<2 and n.end>=.3*n.n: parts.append(fill(SENTE,o=side(e)) if n.end>=.5*n.n else OFTEN)
            elif branch and not parts and name in CALM and n.n>=100:
                s=1 if c=='B' else -1; d={k:s*(n.own[i]-n.up.own[i]) for i,k in enumerate(('corner','right','top'))}
                u,v=edge(n.at); close={'corner':max(u,v)<=4,'right':u<=5 and v>=3,'top':v<=5 and u>=3} # a move aims at what it stands near
                up=max((k for k in d if close[k]),key=d.get,default='corner'); down=min(d,key=d.get)
                own={k:s*n.own[i] for i,k in enumerate(('corner','right','top'))}
                if not close[up]: pass
                elif d[up]>=.08 and d[down]<=-.08 and own[up]>.05 and own[down]<.05: parts.append(fill(TRADE,a=REGION[down],b=REGION[up]))
                elif d[up]>=.07 and own[up]>-.1: parts.append(GOES[up])
            r['parts']=parts[:2]; r['say']=bool(parts or branch and name!='point')
        r['children']=[one(k,b,hist+[(n.at,c)],r['id'],len(kids)>1) for k in sorted(kids,key=lambda k:(k.id in bad,-k.n))]
        names=[k['name'] for k in r['children']]
        for k in r['children']:
            nm=k['name']
            if names.count(nm)>1: nm=tuple(x+(' ' if i in(0,2) else '')+('({})' if i in(0,2) else '（{}）').format(label(k['at'])) for i,x in enumerate(nm))
            if k['say']: k['comment']=join([nm]+k['parts']) if k['parts'] else nm
        return r
    stone=next(iter(kept.values())); 
    while stone.up.up: stone=stone.up
    return one(stone,Board(),[],None,False),count[0]
def plain(r,i):
    """A node as the reader takes it, in one language."""
    o={'id':r['id'],'boardSize':r['boardSize']}
    if r.get('hash'): o['positionHash']=r['hash']
    if r['parentId'] is not None: o['parentId']=r['parentId']
    o['moveColor']='black' if r['c']=='B' else 'white'; o['moveRow']=r['at'][1]; o['moveCol']=r['at'][0]
    o['category']=r['category'][i] if isinstance(r['category'],tuple) else r['category']
    if r.get('comment'): o['comment']=r['comment'][i]
    if r.get('tags'): o['tags']=r['tags']
    if r['children']: o['children']=[plain(k,i) for k in r['children']]
    return o
def nodes(r):
    yield r
    for k in r['children']: yield from nodes(k)
if __name__=='__main__':
    root=load(sys.argv[1]); trees=[]; at=1
    for f in FAMILIES:
        t,at=build(root,f,at); trees.append(t)
    sizes={'19':trees}
    for s in (13,9): sizes[str(s)],at=small.trees(s,at)
    total=0
    for i,l in enumerate(LANGS):
        t=json.dumps({s:[plain(r,i) for r in v] for s,v in sizes.items()},ensure_ascii=False,separators=(',',':')); total+=len(t.encode())
        open(os.path.join(HERE,'../../content/joseki/joseki.%s.json'%l),'w').write(t+'\n')
    for s,v in sizes.items(): print(s,'roots',len(v),'nodes',sum(1 for r in v for _ in nodes(r)),'with a comment',sum(1 for r in v for k in nodes(r) if k.get('comment')),'mistakes',sum(1 for r in v for k in nodes(r) if k['category']=='mistake'))
    print('bytes',total,'never said:',sorted(set(SAID)-used))
