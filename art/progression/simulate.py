#!/usr/bin/env python3
"""Checks the data files, then lets three kinds of players play them for weeks.

    simulate.py            checks, the table, where each truck, stage and upgrade is reached
    simulate.py --check    checks only (exit code 1 on a fault)

The driving model is a guess that the first real laps should correct: see chance() and pace()."""
import json, math, multiprocessing, pathlib, random, re, statistics, sys

ASSETS = pathlib.Path(__file__).parents[2] / "assets"

def load(name):
    text = (ASSETS / "data" / name).read_text()
    return json.loads(re.sub(r'("(?:\\.|[^"\\])*")|//[^\n]*', lambda m: m[1] or "", text))

STAGES, TRUCKS, ECO, LOOKS = load("stages.json"), load("trucks.json"), load("economy.json"), load("looks.json")
stages = [s for group in STAGES["sets"] for s in group["stages"]]
trucks = TRUCKS["trucks"]
remote = ECO["remoteConfiguration"]
place = {s["name"]: i for i, s in enumerate(stages)}
truck_by_name = {t["name"]: t for t in trucks}
for t in trucks:  # a goal is written without the stage that the truck names anyway
    if "unlockCriterion" in t: t["unlockCriterion"] = {"vehicle": "None", "targetValue": 0, "stage": t["requiredStageName"], **t["unlockCriterion"]}
rows = {t["name"]: [l["items"] for l in t["upgradeData"]["upgradeLists"]] for t in trucks}

# ---- checks ---------------------------------------------------------------------------------------------------------
ENVIRONMENTS = ["Tropical", "TropicalNight", "Snow", "SnowNight", "Canyon", "CanyonNight", "TropicalSunset", "SnowSunset"]
VEHICLES = {"Micro", "Tank", "Supercar", "Monster", "Buggy", "QuadBike", "Amphibian", "Boat", "Skidoo", "OpenClassic"}
SURFACES = {"Tarmac", "Sand", "Ice", "Snow", "Mud", "Water"}

def faults():
    bad = []
    def need(ok, *words):
        if not ok: bad.append(" ".join(map(str, words)))

    need([s["id"] for s in stages] == list(range(1, len(stages) + 1)) and len(stages) >= 21, "ids must count 1, 2, 3 ... and reach 21")
    need(sorted(g["environmentType"] for g in STAGES["sets"]) == sorted(ENVIRONMENTS), "every environment needs its set")
    need(stages[1]["unlockCriteria"][0]["stage"] == stages[0]["name"] and len(STAGES["sets"][0]["stages"]) > 1, "stage 2 must open through stage 1")
    intro = re.search(r'introStage="(\w+)"', (ASSETS / "scenes/Main.xml").read_text()).group(1)
    need(intro in place, "no intro stage", intro)
    every = stages + [STAGES["level1B"], STAGES["level1C"]]
    for field in ("id", "name", "leaderboardName"):
        need(len({s[field] for s in every}) == len(every), "two stages share a", field)
    for s in every:
        name, length, i = s["name"], s["levelDistance"], place.get(s["name"], 0)
        need(s["environmentType"] in ENVIRONMENTS and s["levelType"] in ("Standard", "Dash", "Marathon"), name, "environment or type")
        need(set(s["surfaceTypeFlags"]) <= SURFACES and s["availableGameStates"] & 126 == 126, name, "surfaces or game states")
        need({s["recommendedVehicle"], *s["requiredVehicles"]} <= VEHICLES, name, "names an unknown truck")
        need(len(s["design"]["brief"]) == 2, name, "needs a brief of two lines")
        for c in s["unlockCriteria"]:
            need(i - 7 <= place.get(c["stage"], 99) < i, name, "must open through one of the seven stages before it")
            need(c["criterionType"] != "Time" or c["targetValue"] == stages[place[c["stage"]]]["ghosts"][1]["time"], name, "its time is not the second ghost's")
            need(c["criterionType"] != "Distance" or c["targetValue"] <= .9 * stages[place[c["stage"]]]["levelDistance"], name, "asks for too far")
        goal = truck_by_name[s["recommendedVehicle"]].get("unlockCriterion")
        need(not goal or place[goal["stage"]] < i, name, "recommends a truck that is won later")
        won = [t for t in trucks if t.get("unlockCriterion", {}).get("criterionType") == "Completed"]
        need(not any(c["stage"] == t["unlockCriterion"]["stage"] and c["criterionType"] == "Completed" and c["vehicle"] != t["name"] for c in s["unlockCriteria"] for t in won),
             name, "opens in the run that wins a truck, which would hide the truck")
        for t in s["requiredVehicles"]:  # owning it opens this stage, wherever the player is
            need(place[truck_by_name[t]["unlockCriterion"]["stage"]] >= i - 4, name, "opens far too early through", t)
        ghosts, names = s["ghosts"], ECO["Game"]["vorlaGhostNames"]
        need(len(ghosts) == 3 == len(names) == len(ECO["Game"]["overtakeVorlaGhostRewards"]), name, "ghosts, names and rewards: three each")
        for a, b in zip([{"distance": 0, "time": 99999}] + ghosts, ghosts):  # the next ghost must stand within reach of who beat the last
            need(b["distance"] <= a["distance"] + 750 and b["distance"] <= length, name, "ghost out of reach by distance")
            need(a["time"] == 99999 or a["time"] - 15 <= b["time"] < a["time"], name, "ghost out of reach by time")
            need(b["truckType"] in VEHICLES and b["completedStage"] == (b["time"] < 99999), name, "ghost record")

    need([t["name"] for t in trucks][0] == "Micro" and {t["type"] for t in trucks} == VEHICLES, "ten trucks, Micro first")
    for t in trucks:
        n, c = t["name"], t.get("unlockCriterion")
        need(n == t["type"] and t["upgradeData"]["truckType"] == n and set(t["terrainSpecialties"]) <= SURFACES, n, "name, upgrades or surfaces")
        need(not c or c["criterionType"] != "Time" or c["targetValue"] == stages[place[c["stage"]]]["ghosts"][1]["time"], n, "its time is not the second ghost's")
        need((c is None) == (n == "Micro") and (c is None or c["stage"] in place and c["stage"] == t["requiredStageName"]), n, "goal or required stage")
        lists = [l["upgradePart"] for l in t["upgradeData"]["upgradeLists"]]
        need(lists == ["Speed", "Grip", "Stability", "Terrain", "Boost"] and all(len(r) == 14 for r in rows[n]), n, "five lists of 14 rows")
        for items in rows[n]:
            costs = [r["cost"] for r in items]
            need(costs == sorted(costs) and costs[0] == 0 and costs[1] and all(k % 50 == 0 for k in costs), n, "costs")
            need(set(items[0]) == {"cost"}, n, "row 0 must add nothing")
        top = {k: v for items in rows[n] for k, v in items[-1].items()}
        need(all(t["base"][k] + v > 0 for k, v in top.items() if "Drag" in k), n, "a drag falls below zero")

    products = {p["sProductIdentifier"]: p for p in ECO["IAPManager"]["products"]}
    offers, offers_part = remote["OffersConfig"]["offers"], ECO["PlayerOffers"]
    bundles = {b["productId"]: b for b in offers_part["offerBundles"]}
    need(set(bundles) == {o["iap"] for o in offers} == {p for p in products if p.startswith("offer.")}, "offers, boxes and products differ")
    need(len({o["id"] for o in offers}) == len(offers), "two offers share an id")
    used = offers_part["starterOffers"] + offers_part["pvpOffers"] + offers_part["seasonalOffers"] + [offers_part["5DayOffer"], offers_part["earlyTankOffer"]] + [l["levelOffer"] for l in offers_part["levelOffers"]]
    need(set(used) == set(bundles), "offers without a rule, or rules without an offer:", set(used) ^ set(bundles))
    need(len(offers_part["starterOffers"]) == 3 and len(offers_part["levelOffers"]) >= 5, "three starter offers, five stage offers")
    need(all(l["levelid"] <= len(stages) for l in offers_part["levelOffers"]), "offer for an unknown stage")
    need([p[16] for p in offers_part["pvpOffers"]] == list("12345678") and all("league" in p for p in offers_part["pvpOffers"]), "league products")
    balances = {"Premium", "Workshop", "Prestige"} | {t + "Coins" for t in VEHICLES}
    for b in bundles.values():
        need(1 <= len(b["items"]) <= 3 and all(i["name"] in (VEHICLES if i["type"] == "Vehicle" else balances) for i in b["items"]), b["productId"], "holds something unknown")
        need(all(i["type"] != "Vehicle" for i in b["items"][:-1]), b["productId"], "a truck stands last in its box")

    known = {q["questId"]: q for q in ECO["QuestManager"]["questDataList"]["quests"]}
    need(sorted(q["mask"] for q in known.values()) == [1 << i for i in range(len(known))], "quest masks")
    need({m["data"]["questId"] for m in ECO["QuestManager"]["masterQuestList"]} == set(known), "master quests")
    for q in remote["QuestManagerConfig"]["quests"]:
        row = known.get(q["questId"])
        need(row and all(set(q[a]) <= set(json.loads(row[b])) for a, b in (("reward", "reward"), ("metadata", "metadata"), ("progress", "progressType"))), "quest", q["questId"])
    texts = set(re.findall(r'name="(\w+)"', (ASSETS / "languages/EN_Main.xml").read_text("utf-8")))
    for n in ECO["NotificationsManager"]["localNotifications"]:
        need(n["title"] in texts and n["body"] in texts, "reminder without text", n["notificationName"])

    sets = LOOKS["sets"]
    need(set(LOOKS["trucks"]) == VEHICLES and len({l["assetID"] for l in sets}) == len(sets), "looks for every truck, each once")
    need({l["multiplier"] for l in sets} >= {1, 2, 3, 4, 5, 6, 10} and sets[0]["assetID"] == "Default", "looks for the cards")
    need(all(0 <= l["salePrice"] <= l["price"] for l in sets), "a look sells for more than it costs")

    need(len(remote["HighwayConfig"]) >= 90, "90 miles")
    for n, m in enumerate(remote["HighwayConfig"], 1):
        safe, money = n == 1 or n % 5 == 0, m["cards"].count("Currency")
        need(len(m["cards"]) == 4 and ("Roadblock" in m["cards"]) != safe and "Roadblock" not in m["cards"][:3], "mile", n, "roadblock")
        need(all(sum(m[k]) == 100 for k in ("currencyPrizeProbabilities", "wildcardPrizeProbabilities", "customisationProbabilities")), "mile", n, "weights")
        need(money <= 2 and all(bin(x).count("1") >= money for x in m["currencyPrizes"]) and all(0 < x < 64 for x in m["currencyPrizes"] + m["wildcardPrizes"]), "mile", n, "packs")
        need(len(m["currencyPrizes"]) == len(m["currencyPrizeProbabilities"]) and len(m["wildcardPrizes"]) == len(m["wildcardPrizeProbabilities"]), "mile", n, "lists")
    return bad

# Everything that a lap can open: (stage, kind, target, truck or None, what it opens)
GOALS = [(place[c["stage"]], c["criterionType"], c["targetValue"], None if c["vehicle"] == "None" else c["vehicle"], x)
         for x in [s["name"] for s in stages] + [t["name"] for t in trucks]
         for c in (stages[place[x]]["unlockCriteria"] if x in place else [truck_by_name[x].get("unlockCriterion")]) if c]

LIKES = {(t["name"], i): len(set(t["terrainSpecialties"]) & set(s["surfaceTypeFlags"])) / len(s["surfaceTypeFlags"]) + (.5 if t["name"] == s["recommendedVehicle"] else 0)
         for t in trucks for i, s in enumerate(stages)}
OBSTACLES = [max(2, s["levelDistance"] // 80) for s in stages]  # one every 80 m

# ---- players --------------------------------------------------------------------------------------------------------
KINDS = {  # skill 0..1, seconds between races, minutes a session, sessions a day, share of coins picked up, gems on second chances and trucks, card mode
    "child":  dict(skill=.40, menu=22, minutes=10, sessions=1, greed=.60, spends=True, patience=6, cards=False),
    "keen":   dict(skill=.70, menu=15, minutes=20, sessions=2, greed=.80, spends=True, patience=25, cards=True),
    "thrifty": dict(skill=.55, menu=18, minutes=15, sessions=1, greed=.75, spends=False, cards=True),
}
PACKS = [("Premium", "smallHCValue"), ("Premium", "bigHCValue"), ("Workshop", "smallWCValue"), ("Workshop", "bigWCValue"), ("Prestige", "smallPCValue"), ("Prestige", "bigPCValue")]

class Player:
    def __init__(self, kind, seed):
        self.__dict__.update(KINDS[kind])
        self.rng = random.Random(seed)
        self.open, self.time, self.far = {0}, {}, {}
        self.levels, self.coins, self.runs_in = {"Micro": [0] * 4}, {"Micro": 0}, {"Micro": 0}
        self.tries, self.ghosts, self.choices = {}, {}, []
        self.purse = {"Premium": 0, "Workshop": 0, "Prestige": 0}
        self.spent = {"second chances": 0, "trucks": 0, "stages": 0, "looks": 0}
        self.clock = self.runs = self.upgrades = self.looks = self.last_new = self.drought = 0
        self.free_retry, self.log, self.joys, self.since_joy, self.since_new, self.worst = True, {}, [], 0, 0, (0, "")

    def joy(self, what, big=False):
        self.log.setdefault(what, self.clock / 60)
        if big:
            if self.clock < 36000: self.drought = max(self.drought, (self.clock - self.last_new) / 60)
            self.since_new, self.last_new = 0, self.clock
            self.clock += 6  # the unlock popup, and a look at the new thing
            self.joys.append((self.day, self.session))
        self.since_joy = 0

    def power(self, truck):
        return sum(self.levels[truck]) / 36

    def chance(self, i, truck, power):
        """Of getting past one obstacle."""
        learnt = self.skill + min(.25, self.runs / 600)
        x = 2 + 2 * learnt + 1.8 * power + .25 * min(6, self.tries.get(i, 0)) + .4 * LIKES[truck, i] - 4.5 * stages[i]["design"]["difficulty"]
        return 1 / (1 + math.exp(-x))

    def top_speed(self, truck):
        return .00873 * (truck_by_name[truck]["base"]["forwardSpeed"] + rows[truck][0][self.levels[truck][0]].get("forwardSpeed", 0))

    def pace(self, i, truck, top):
        return top * (.875 + .15 * self.skill + .05 * LIKES[truck, i] + (.12 if stages[i]["levelType"] == "Dash" else 0))  # as bought, held gas makes .95

    def wishes(self):
        """(how much, stage, truck) for everything worth driving now. Players are optimists, hence the halved obstacles."""
        goals = {}
        for at, kind, target, truck, prize in GOALS:
            if at in self.open and (place[prize] not in self.open if prize in place else prize not in self.levels):
                goals.setdefault(at, []).append((kind, target, truck))
        ready = sum(truck in (None, *self.levels) for g in goals.values() for _, _, truck in g)
        if len(self.open) < len(stages): self.choices.append(ready)
        asked = {truck for g in goals.values() for kind, _, truck in g if kind == "Time"}  # these need upgrades, so drive them for coins
        for t in self.levels:
            power, top = self.power(t), self.top_speed(t)
            fun = .15 + (.4 if self.runs_in[t] < 3 else 0) + ((.5 if t in asked else .35) if power < 1 else 0)
            for i in self.open:
                s, lap = stages[i], stages[i]["levelDistance"] / self.pace(i, t, top)
                gain = fun + s["design"]["coinValue"] / 5000 + (.6 if i not in self.time else 0)
                for kind, target, truck in goals.get(i, ()):
                    gain += truck in (None, t) and (kind != "Time" or lap <= target * 1.02)
                beaten = self.ghosts.get(i, 0)
                gain += .25 if i in self.time and beaten < 3 and lap < s["ghosts"][beaten]["time"] else 0
                yield gain * self.chance(i, t, power) ** (OBSTACLES[i] / 2) + self.rng.random() * .15, i, t

    def race(self):
        _, i, t = max(self.wishes())
        s = stages[i]
        n, step, lives, chance = OBSTACLES[i], 0, 0, self.chance(i, t, self.power(t))
        while step < n:
            if self.rng.random() < chance: step += 1; continue
            price = ECO["Game"]["respawnCosts"][min(lives, 3)]
            if not (self.spends and step >= n / 3 and lives < 2 and self.purse["Premium"] >= price + 100 and self.rng.random() < .6): break
            self.purse["Premium"] -= price; self.spent["second chances"] += price; lives += 1
        part = step / n if step == n else (step + self.rng.random() * .9) / n
        length = s["levelDistance"]
        took = length * part / self.pace(i, t, self.top_speed(t)) * self.rng.uniform(.95, 1.08) + lives * 4
        self.clock += took + self.menu * (1 if part == 1 else .7)
        self.runs += 1; self.runs_in[t] += 1; self.tries[i] = self.tries.get(i, 0) + 1; self.since_joy += 1; self.since_new += 1
        if self.power(t) < 1: self.coins[t] += int(s["design"]["coinValue"] * part * self.greed)
        self.far[i] = max(self.far.get(i, 0), length * part)
        if part == 1:
            if i not in self.time: self.joy("finished %d" % s["id"])
            for key in (i, (i, t)): self.time[key] = min(self.time.get(key, 99999), took)
        self.pass_ghosts(i)
        self.open_things()
        self.upgrade(t)
        if self.since_joy > self.worst[0] and self.clock < 36000 and self.upgrades < 360: self.worst = (self.since_joy, "stage %d, %.1f h" % (s["id"], self.clock / 3600))

    def pass_ghosts(self, i):
        while self.ghosts.get(i, 0) < 3:
            k = self.ghosts.get(i, 0); g = stages[i]["ghosts"][k]
            if not (self.time.get(i, 99999) < g["time"] or not g["completedStage"] and self.far[i] > g["distance"]): return
            self.ghosts[i] = k + 1
            self.purse["Premium"] += ECO["Game"]["overtakeVorlaGhostRewards"][k]
            self.joy("ghost")

    def met(self, c):
        i = key = place[c["stage"]]
        if c["vehicle"] != "None": key = (i, c["vehicle"])
        return {"Completed": key in self.time, "Distance": self.far.get(i, 0) >= c["targetValue"], "Time": self.time.get(key, 99999) <= c["targetValue"]}[c["criterionType"]]

    def open_things(self):
        """At most one stage and one truck after a race, as the screens do it."""
        for i, s in enumerate(stages):
            if i not in self.open and (all(map(self.met, s["unlockCriteria"])) or any(t in self.levels for t in s["requiredVehicles"])):
                self.open.add(i); self.joy("stage %d" % s["id"], True); break
        for t in trucks:
            if t["name"] not in self.levels and self.met(t["unlockCriterion"]):
                self.win(t["name"]); break

    def win(self, name):
        self.levels[name], self.coins[name], self.runs_in[name] = [0] * 4, 0, 0
        self.looks += 3  # the free look
        self.joy(name, True)

    def upgrade(self, t):
        if self.upgrades == 0: self.coins[t] = max(self.coins[t], rows[t][0][1]["cost"])
        while True:
            offers = [(rows[t][p][l + 1]["cost"], p) for p, l in enumerate(self.levels[t]) if l < 9]
            if not offers or min(offers)[0] > self.coins[t]: break
            cost, p = min(offers)
            self.coins[t] -= cost; self.levels[t][p] += 1; self.upgrades += 1; self.clock += 5
            self.joy("upgrade %d" % self.upgrades)
            if self.power(t) == 1: self.joy(t + " complete")

    def card_run(self, last=5):
        """Turns cards up to this mile, drives on and takes the bag home before the next one. False when a roadblock ends it."""
        bag = dict.fromkeys(self.purse, 0)
        for m in remote["HighwayConfig"][:last]:
            card = self.rng.randrange(4)
            if m["cards"][card] == "Roadblock":
                if not self.free_retry: return False
                self.free_retry, card = False, self.rng.randrange(3)
            kind = m["cards"][card]
            if kind == "Customisation": self.looks += 1; continue
            a, b = ("currencyPrizes", "currencyPrizeProbabilities") if kind == "Currency" else ("wildcardPrizes", "wildcardPrizeProbabilities")
            mask = self.rng.choices(m[a], m[b])[0]
            packs = [p for k, p in enumerate(PACKS) if mask >> k & 1]
            if kind == "Currency": packs = [packs[m["cards"][:card].count("Currency")]]
            for name, amount in packs: bag[name] += m[amount]
        for k, v in bag.items(): self.purse[k] += v
        return True

    def live(self, days):
        history = {}
        for self.day in range(1, days + 1):
            for self.session in range(self.sessions):
                end = self.clock + self.minutes * 60
                gift = remote["GiftManagerConfig"]
                self.purse["Premium"] += gift["ConsecutiveGiftRewardAmount" if self.session else "GiftRewardAmount"]
                while self.clock < end:
                    self.race()
                    self.shop()
            if self.cards and 1 in self.time: self.card_run()
            history[self.day] = (len(self.open), sum(isinstance(k, int) for k in self.time), len(self.levels), self.upgrades, self.purse["Premium"], self.looks)
        return history

    def shop(self):
        if self.spends and self.since_new > self.patience:  # gems open the next stage
            i = min(set(range(len(stages))) - self.open, default=None)
            if i and self.purse["Premium"] >= stages[i]["cost"]:
                self.purse["Premium"] -= stages[i]["cost"]; self.spent["stages"] += stages[i]["cost"]; self.open.add(i); self.joy("stage %d" % (i + 1), True)
        if self.spends:
            left = [t for t in trucks if t["name"] not in self.levels]
            if left and self.purse["Premium"] >= left[0]["cost"] + 300:
                self.purse["Premium"] -= left[0]["cost"]; self.spent["trucks"] += left[0]["cost"]; self.win(left[0]["name"])
        price = [l["price"] for l in LOOKS["sets"] if l["price"]]
        want = price[min(len(price) - 1, self.looks // 60)]
        if self.purse["Workshop"] >= want: self.purse["Workshop"] -= want; self.spent["looks"] += want; self.looks += 1; self.joy("look")

def clock(minutes):
    return "%d:%02d" % divmod(round(minutes), 60)

def play(job):
    player = Player(*job[:2])
    player.history = player.live(job[2])
    return player

def report(days=42, crowd=40):
    money = sum(t["cost"] for t in trucks) + sum(s["cost"] for s in stages)
    best = max(p["nQuantity"] / float(p["sReferencePrice"]) for p in ECO["IAPManager"]["products"] if p["sGameItem"] == "Premium")
    print("%d stages, %d trucks; everything that gems can open: %d gems = %.0f dollars at most\n" % (len(stages), len(trucks), money, money / best))
    for last in (1, 5, 10, 15):
        p, n = Player("keen", 0), 20000
        p.free_retry = False
        home = sum(p.card_run(last) for _ in range(n))
        print("cards up to mile %2d: home in %3d %% of runs; a run brings on average %d gems, %d workshop, %d prestige, %.2f looks" % ((last, 100 * home / n) + tuple(p.purse[k] / n for k in p.purse) + (p.looks * home / n / n,)))
    print("\nmedians of %d players | day: stages open/finished, trucks, upgrades, gems in hand" % crowd)
    for kind in KINDS:
        with multiprocessing.Pool() as pool:
            players = pool.map(play, [(kind, seed, days) for seed in range(crowd)])
        past = [p.history for p in players]
        mid = lambda f: statistics.median(f)
        print("\n%s (%d x %d min a day)" % (kind, KINDS[kind]["sessions"], KINDS[kind]["minutes"]))
        for d in (1, 2, 3, 5, 7, 14, 28, 42)[:None if days > 30 else 6]:
            print("  day %2d: %2d/%2d stages, %2d trucks, %3d upgrades, %5d gems, %3d looks" % ((d,) + tuple(mid([h[d][k] for h in past]) for k in range(6))))
        def when(key):
            got = [p.log[key] for p in players if key in p.log]
            return clock(mid(got)) if len(got) > crowd / 2 else "-"
        print("  trucks (hours of play):", ", ".join("%s %s" % (t["name"], when(t["name"])) for t in trucks[1:]))
        print("  stages open:", " ".join("%d %s" % (i, when("stage %d" % i)) for i in range(2, len(stages) + 1)))
        print("  upgrades:", ", ".join("%d. %s" % (k, when("upgrade %d" % k)) for k in (1, 5, 10, 25, 50, 100, 150, 200, 250, 300, 360)))
        print("  first complete:", ", ".join("%s %s" % (t["name"], when(t["name"] + " complete")) for t in trucks if when(t["name"] + " complete") != "-"))
        dull = [sum((d, s) not in p.joys for d in range(1, 8) for s in range(p.sessions)) for p in players]
        gaps = sorted(p.worst for p in players)
        print("  first week, sessions without a new stage or truck: %.2f of %d; longest wait for one in ten hours: %d minutes" % (statistics.mean(dull), 7 * players[0].sessions, mid([p.drought for p in players])))
        print("  goals to choose from: %.1f; just one in %d %% of races" % (statistics.mean(statistics.mean(p.choices) for p in players), 100 * statistics.mean(sum(c < 2 for c in p.choices) / len(p.choices) for p in players)))
        print("  longest wait between two pleasures in the first ten hours: %d runs for half of them, %d at worst (%s)" % (gaps[crowd // 2][0], gaps[-1][0], gaps[-1][1]))
        print("  gems spent:", ", ".join("%s %d" % (k, mid([p.spent[k] for p in players])) for k in players[0].spent if k != "looks"), "| workshop on looks", round(mid([p.spent["looks"] for p in players])), "| prestige saved", round(mid([p.purse["Prestige"] for p in players])), "| runs", round(mid([p.runs for p in players])))

if __name__ == "__main__":
    bad = faults()
    for b in bad: print("FAULT:", b)
    print("data: %s" % ("%d faults" % len(bad) if bad else "every file parses, every reference resolves"))
    if bad: sys.exit(1)
    if "--check" not in sys.argv: report()
